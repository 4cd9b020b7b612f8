/**
 * A call is declared once, beside its record, and both sides use the declaration: a screen asks it with `ask`,
 * the local server answers it with `answer`.
 */
export interface Call<Asked = void, Told = null> extends Manner<Asked> {
  server: 'own' | 'points' | 'mall';
  /** Pieces like ":page" are filled with the value of that name; that of ":id+" stands in the body as well. */
  path: string;
  /** Never there: what is asked and told is known to the compiler alone. */
  readonly types?: (asked: Asked) => Told;
}

/** What isn't usual about a call. */
interface Manner<Asked> {
  /** Without one a call is posted. */
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE';
  /** How the values travel: the own server usually takes JSON, the others take forms. With "query" all stand in the address. */
  sends?: 'json' | 'form' | 'file' | 'query';
  /** The name of a file's field; "file" without it. */
  field?: string;
  /** How large a file may be, where photos aren't all that is sent. */
  megabytes?: number;
  /** The answer comes without an envelope. */
  bare?: boolean;
  /** Knows a yes without the usual code: some servers have their own way of saying it. */
  accepts?: (answer: unknown) => boolean;
  /** The server's own words are the answer, where it says yes; with a name they join it under that. */
  worded?: boolean | string;
  /** Tells one thing, asked for by its id: what people read where the answer, or this field of it, comes empty. */
  gone?: string | Record<string, string>;
  /** A name for what is told, where each sale has a call of its own for it, or one call tells several things. */
  like?: string;
  /** Part of a login, or of its end: goes out with the login that is there, and a no says nothing about that one. */
  login?: boolean;
  /** Opened by a merchant's own login. */
  merchant?: boolean;
  /** Whether it changes something, where its method says otherwise: most calls do but those that are got. */
  changes?: boolean;
  /** Makes a record: asked twice with the same `key`, it is still one. */
  once?: boolean;
  /** What that one is about, where people want several: with another kind of goods it is no second try. */
  about?: (asked: Asked) => unknown;
  /** Short, and goes through although the app is being closed. */
  lasting?: boolean;
}

/** By which its answer is known in told.json. */
export const toldAs = ({ method = 'POST', path, like = `${method} ${path}` }: Call<never, unknown>) => like;

/** A call of the own server. */
export const own = <Asked = void, Told = null>(
  path: string,
  manner: Manner<Asked> = {},
): Call<Asked, Told> => ({
  server: 'own',
  sends: 'json',
  path,
  ...manner,
});

/** What people read of a photo for which no server says where it stands. */
export const NOT_KEPT = '上传失败，请重试';

/** Sends a picked photo, by the address that the phone gave it. */
export const upload = <Told = string>(path: string, manner: Manner<{ file: string }> = {}) =>
  own<{ file: string }, Told>(path, { sends: 'file', bare: true, gone: NOT_KEPT, ...manner });

/** A call of the older points shop, a service of its own. */
export const points = <Asked = void, Told = null>(
  path: string,
  manner: Manner<Asked> = {},
): Call<Asked, Told> => ({
  server: 'points',
  sends: 'form',
  path,
  ...manner,
});

/** A call of the mall, by its key: "goods.detail". */
export const mall = <Asked = void, Told = null>(
  key: string,
  manner: Manner<Asked> = {},
): Call<Asked, Told> => ({
  server: 'mall',
  sends: 'form',
  path: `api/${key.replace('.', '/')}`,
  ...manner,
});

/** A page of a list of the own server. */
export interface Found<T> {
  list: T[];
  lastPage: number;
}

/** What a call for one page asks besides its filter; both count from 1. */
export interface PageAsked {
  page: number;
  size: number;
}

/** The same host at another port: the points service and the smart bins live there. */
export function atPort(root: string, port: string | number) {
  const url = new URL(root);
  url.port = String(port);
  return url.origin;
}
