/**
 * A request to one of the servers. A call is declared once, beside its record, and both sides use the declaration: a
 * screen sends it with `ask`, the local server answers it with `answer`.
 */
export interface Call<Asked = void, Told = null> extends CallSettings<Asked> {
  server: 'own' | 'points' | 'mall';
  /**
   * Placeholders like ":page" are filled with the value of that name, which isn't sent a second time. With a "+", as in
   * ":id+", the value is in the body as well.
   */
  path: string;
  /** Never set: it only carries the types of the values sent and of the answer. */
  readonly types?: (asked: Asked) => Told;
}

/** Settings of a call that differ from the usual ones. */
interface CallSettings<Asked> {
  /** POST by default. */
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE';
  /**
   * How the values are sent: the own server usually takes JSON, the others take forms. "query" puts all into the URL.
   */
  sends?: 'json' | 'form' | 'file' | 'query';
  /** The form field that holds the file; "file" by default. */
  field?: string;
  /** The maximum size of a file, in megabytes, if not only photos are sent. */
  megabytes?: number;
  /** The answer comes without the usual envelope, `{ code, data, message }`. */
  bare?: boolean;
  /** Recognises a successful answer that lacks the usual code, as some servers send it. */
  accepts?: (answer: unknown) => boolean;
  /** `true`: the result is the server's message. A text: the result has the message in the field with this name. */
  worded?: boolean | string;
  /** The message for the user if the answer, or the named field of it, is empty: the record asked for doesn't exist. */
  gone?: string | Record<string, string>;
  /**
   * The key of the answer's type in told.json, the generated list of all answers' types. By default it is the method
   * and the path. Calls need another key if each sale has its own path for the same answer, or if one path has several
   * answers.
   */
  like?: string;
  /**
   * Part of logging in or out: it is sent with the stored login, and a refusal doesn't mean that this login has
   * expired.
   */
  login?: boolean;
  /** Needs a merchant's own login. */
  merchant?: boolean;
  /** Whether the call changes data on the server, if its method suggests otherwise: GET reads, the others change. */
  changes?: boolean;
  /** Creates a record, and is sent with an idempotency key: the same key sent twice creates only one record. */
  once?: boolean;
  /** The subject of a `once` call, such as a goods' id: calls about different subjects are never taken for a resend. */
  about?: (asked: Asked) => unknown;
  /** Is completed even if the app is being closed; only for small requests. */
  lasting?: boolean;
}

/** The key of a call's answer type in told.json. */
export const toldAs = ({ method = 'POST', path, like = `${method} ${path}` }: Call<never, unknown>) => like;

/** A call of the own server. */
export const own = <Asked = void, Told = null>(
  path: string,
  settings: CallSettings<Asked> = {},
): Call<Asked, Told> => ({
  server: 'own',
  sends: 'json',
  path,
  ...settings,
});

/** Shown if the server's answer to an uploaded file lacks the file's address. */
export const UPLOAD_FAILED = '上传失败，请重试';

/** A call that uploads a photo; `file` is the address that the phone gave it. */
export const upload = <Told = string>(path: string, settings: CallSettings<{ file: string }> = {}) =>
  own<{ file: string }, Told>(path, { sends: 'file', bare: true, gone: UPLOAD_FAILED, ...settings });

/** A call of the older points shop, which has a server of its own. */
export const points = <Asked = void, Told = null>(
  path: string,
  settings: CallSettings<Asked> = {},
): Call<Asked, Told> => ({
  server: 'points',
  sends: 'form',
  path,
  ...settings,
});

/** A call of the mall, by its key: "goods.detail". */
export const mall = <Asked = void, Told = null>(
  key: string,
  settings: CallSettings<Asked> = {},
): Call<Asked, Told> => ({
  server: 'mall',
  sends: 'form',
  path: `api/${key.replace('.', '/')}`,
  ...settings,
});

/** One page of a list on the own server. */
export interface Found<T> {
  list: T[];
  lastPage: number;
}

/** The values that a call for one page sends besides its filter; `page` counts from 1. */
export interface PageAsked {
  page: number;
  size: number;
}

/** The origin of the same host at another port, where the points service and the smart bins run. */
export function atPort(root: string, port: string | number) {
  const url = new URL(root);
  url.port = String(port);
  return url.origin;
}
