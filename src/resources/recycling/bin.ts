import { readValue } from '../base/readValue';

/** The messages between a smart bin and the app: texts over a web socket, most of them JSON. */

/** The path of the smart bins' service, which has its own port on the own server's host. */
export const BIN_PATH = '/access';

/** The kinds of waste by the smart bin's numbers; the records of drops number them differently (`drop.ts`). */
export const binKinds = ['可回收垃圾', '其他垃圾', '厨余垃圾', '有害垃圾'];

/** The kind with this number; unknown numbers count as recyclable. */
export const binKind = (type: number) => binKinds[type] ?? binKinds[0]!;

/** Timeouts in milliseconds: for a bin's first answer, for its next message, and for the user to look at the photo. */
export const BIN_TIMEOUTS = { answer: 15_000, next: 180_000, photo: 1_800_000 };

/** A bin is full after this many drops. */
export const BIN_CAPACITY = 10;

/** Connects the user (`object.id`) with a bin. `id` is the bin's, just as its QR code has it. */
export interface BinRegisterMessage {
  object: { id?: number | string };
  id: unknown;
  func: 'App.Request.Register';
}

/**
 * Opens the compartment of the bin `id` for a kind of waste. `object.id` is the kind's number; the bins expect the same
 * `deviceId` from all users.
 */
export interface BinButtonMessage {
  object: { deviceId: '5'; id: number };
  id: string;
  func: 'Response.GetButton';
}

export interface BinReply {
  /** 200: the resident can drop the waste. */
  code?: number;
  /** The bin's report. The first one is a text, such as "识别成功", the last one the photo's URL. */
  object?: string;
  /** The kind of waste that the bin has recognised, see `binKind`. */
  aiEntity?: { type: number };
}

/** Whether a bin's report is the URL of the photo. */
export const isPhoto = (report: string) => /^https?:\/\//.test(report);

/** Reads the QR code of a smart bin, a JSON text with the bin's `id`. Undefined for other texts, such as links. */
export const readBinCode = (text: string) => readValue<{ id?: unknown }>(text);

/**
 * Reads a bin's message. A text with "null" in it is a refusal, which is shown to the resident. An unreadable text
 * becomes an empty reply, which has no effect.
 */
export const readBinReply = (text: string): BinReply | { refused: string } =>
  text.includes('null') ? { refused: text } : (readValue<BinReply>(text) ?? {});
