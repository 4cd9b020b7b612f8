import { readValue } from '../base/readValue';

/** What a smart bin and the app say to each other: texts over a web socket, most of them JSON. */

/** The path of the bins' service, at a port of its own on the own server's host. */
export const BIN_PATH = '/access';

/** What a smart bin takes, by the bin's own numbers. Those of the drop records are others. */
export const binKinds = ['可回收垃圾', '其他垃圾', '厨余垃圾', '有害垃圾'];

/** Numbers this app doesn't know count as recyclable. */
export const binKind = (type: number) => binKinds[type] ?? binKinds[0]!;

/** How long the app waits for a bin, in milliseconds: for its first answer, for what happens next, and for a look at the photo. */
export const BIN_WAITS = { answer: 15_000, next: 180_000, photo: 1_800_000 };

/** After so many drops a bin is full. */
export const BIN_HOLDS = 10;

export interface BinRegisterMessage {
  object: { id?: number | string };
  id: unknown;
  func: 'App.Request.Register';
}

/** Opens one compartment, by its kind's number. */
export interface BinButtonMessage {
  object: { deviceId: '5'; id: number };
  id: string;
  func: 'Response.GetButton';
}

export interface BinReply {
  /** 200 lets the resident drop something. */
  code?: number;
  /** What the bin reports; at last the photo's address. */
  object?: string;
  aiEntity?: { type: number };
}

export const isPhoto = (report: string) => /^https?:\/\//.test(report);

/** The bin's id in what was scanned; undefined stands for a code that is no bin's. */
export const readBinCode = (text: string) => readValue<{ id?: unknown }>(text);

/** A refusal is any text with "null" in it, and is meant for the resident; nonsense says nothing. */
export const readBinReply = (text: string): BinReply | { refused: string } =>
  text.includes('null') ? { refused: text } : (readValue<BinReply>(text) ?? {});
