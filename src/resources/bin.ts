/** What a smart bin and the app say to each other: texts over a web socket, most of them JSON. */

/** The path of the bins' service, at a port of its own on the own server's host. */
export const BIN_PATH = '/access';

const kinds = ['可回收垃圾', '其他垃圾', '厨余垃圾', '有害垃圾'];

/** By the bin's own numbers, which aren't those of the drop records. Unknown ones count as recyclable. */
export const binKind = (type: number) => kinds[type] ?? kinds[0]!;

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
export function readBinCode(text: string): { id?: unknown } | undefined {
  const code = parse(text);
  return code && typeof code === 'object' ? code : undefined;
}

/** A refusal is any text with "null" in it, and is meant for the resident; nonsense says nothing. */
export function readBinReply(text: string): BinReply | { refused: string } {
  return text.includes('null') ? { refused: text } : ((parse(text) as BinReply | undefined) ?? {});
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
