import { confirm, showLoading, showToast } from '@/core/dialogs';
import { listen } from '@/core/events';
import { bringPage, closePage, openPage, stack } from '@/core/pages';
import { baseUrl, settings } from '@/core/settings';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import { scannedPage } from '@/links/target';
import { phone } from '@/phone';
import {
  BIN_PATH,
  BIN_WAITS,
  isPhoto,
  readBinCode,
  readBinReply,
  type BinButtonMessage,
  type BinRegisterMessage,
} from '@/resources/recycling/bin';
import { store } from '@/store';
import { atPort } from '@/resources/base/call';
import { refuse } from '@/core/actions';

/** Where a resident sees what becomes of a drop. */
export const DELIVERING = 'pages/garbage-delivery/delivering/delivering';

const address = atPort(baseUrl, settings.binPort).replace(/^http/, 'ws') + BIN_PATH;

const RECORDS = 'pages/owner/record/record';

/** What the bin has reported, for a page that is loaded again. */
const REPORTED = 'delivered';

const LOST = '回收箱连接中断';
const SILENT = '回收箱没有响应';

const visitPage = () => stack.pages.find(({ route }) => route === DELIVERING);
/** Whoever has gone on from there stays where they are. */
async function closeVisit() {
  const page = visitPage();
  if (page?.shown) await closePage(page);
}

/**
 * A resident's visit to a smart bin. It owns the connection and the one timer that ends a visit on which
 * nothing happens any more; its page watches the store for what the bin reports. Whatever ends the visit moves that page
 * alone, and only while it is in front.
 */
class BinSession {
  private socket?: WebSocket;
  private timer?: ReturnType<typeof setTimeout>;
  /** The page is on its way, and comes wherever the resident has gone on to. */
  private isComing = false;
  /** Tells why the visit has ended, once its page is in front. */
  private tellLater?: () => unknown;
  /** Ends what covers the page until the bin answers. */
  private uncover = () => {};

  private get connected() {
    return this.socket !== undefined && this.socket.readyState <= WebSocket.OPEN;
  }

  connect() {
    this.end();
    this.socket = new WebSocket(address);
    this.socket.onmessage = ({ data }) => this.hear(String(data));
  }

  /** Tells the bin who stands before it. */
  register(bin: unknown) {
    // The network may have gone and come back while the resident looked for the code.
    if (!this.connected) this.connect();
    this.uncover();
    this.uncover = showLoading({ title: '连接中', mask: true });
    this.wait(BIN_WAITS.answer);
    this.say({ object: { id: store.user.userInfo.id }, id: bin, func: 'App.Request.Register' });
  }

  /** Opens one of the bin's compartments. */
  choose(kind: number, bin: string) {
    this.register(bin);
    this.say({ object: { deviceId: '5', id: kind }, id: bin, func: 'Response.GetButton' });
  }

  /** The page is in front. A reload has ended the visit: only the photo still shows. */
  resume() {
    if (!this.timer && !this.socket && !this.tellLater) {
      const reported = getStorageSync(REPORTED);
      if (reported) store.websocket.$patch(reported);
      if (!isPhoto(store.websocket.message)) this.fail(LOST);
    }
    void this.tellLater?.();
  }

  /** The page has closed; where it only begins anew the visit goes on. */
  leave() {
    if (!visitPage()) this.end();
  }

  end() {
    clearTimeout(this.timer);
    this.timer = this.tellLater = undefined;
    this.uncover();
    this.hangUp();
    store.websocket.reset();
    removeStorageSync(REPORTED);
  }

  /** Ends the visit. Its page closes with these words; without it they are told where the resident is. */
  stop(tell: () => unknown = () => {}) {
    this.end();
    const page = visitPage();
    if (!page && !this.isComing) return void tell();
    this.tellLater = async () => {
      this.tellLater = undefined;
      await closeVisit();
      tell();
    };
    if (page?.inFront) void this.tellLater();
  }

  private say(message: BinRegisterMessage | BinButtonMessage) {
    const socket = this.socket!;
    const send = () => socket.send(JSON.stringify(message));
    socket.onclose = () => this.fail(LOST);
    if (socket.readyState === WebSocket.OPEN) send();
    else socket.addEventListener('open', send);
  }

  private hear(text: string) {
    const { websocket } = store;
    this.uncover();
    const reply = readBinReply(text);
    if ('refused' in reply) {
      websocket.websocketMsgFail = true;
      return this.stop(() => showToast({ title: reply.refused }));
    }
    const { code, object, aiEntity } = reply;
    if (code === 200 || object) websocket.websocketMsgFail = false;
    if (code === 200) {
      websocket.reset();
      this.wait(BIN_WAITS.next);
      void this.show();
    }
    if (!object || text.includes('jump')) return;
    const reported = { btnIndex: aiEntity?.type, message: object };
    websocket.$patch(reported);
    setStorageSync(REPORTED, reported);
    if (!isPhoto(object)) return this.wait(BIN_WAITS.next);
    this.hangUp();
    clearTimeout(this.timer);
    this.timer = setTimeout(closeVisit, BIN_WAITS.photo);
  }

  private async show() {
    if (visitPage()) return;
    this.isComing = true;
    await bringPage(DELIVERING);
    this.isComing = false;
    // The piece of the app for it may be missing.
    if (!visitPage()) void this.tellLater?.();
  }

  private hangUp() {
    if (!this.socket) return;
    this.socket.onmessage = this.socket.onclose = null;
    this.socket.close();
    this.socket = undefined;
  }

  private wait(time: number) {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.fail(SILENT), time);
  }

  /** What the bin has reported it has taken, whatever becomes of the connection. */
  private fail(reason: string) {
    const isTaken = Boolean(store.websocket.message);
    this.stop(async () => {
      if (!isTaken) return showToast({ title: `${reason}，请重新扫码` });
      const choice = { cancelText: '知道了', confirmText: '查看记录' };
      if (await confirm(`${reason}，\n投放结果请看投放记录`, choice)) await openPage(RECORDS);
    });
  }
}

export const binSession = new BinSession();

// The next person hasn't brought anything.
listen('loggedOut', () => binSession.stop());

/** Scans a smart bin's code and registers the resident with the bin. Other codes of ours open their page. */
export async function scanBin() {
  const page = stack.top!;
  binSession.connect();
  try {
    const text = await phone.scan();
    if (text === undefined) return binSession.end();
    const code = readBinCode(text);
    if (code) return binSession.register(code.id);
    binSession.end();
    const meant = (await scannedPage(text)) ?? refuse('这不是智能回收箱的二维码');
    if (page === stack.top) await openPage(...meant);
  } catch (error) {
    binSession.end();
    throw error;
  }
}
