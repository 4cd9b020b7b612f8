import { showLoading, showToast } from '@/core/dialogs';
import { back, openPage, relaunch, stack } from '@/core/pages';
import { HOME } from '@/core/routes';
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

/** The last photo, for a page that is loaded again. */
const DELIVERED = 'delivered';

const LOST = '回收箱连接中断，请重新扫码';
const SILENT = '回收箱没有响应，请重新扫码';

/**
 * A resident's visit to a smart bin. It owns the connection and the one timer that ends a visit on which
 * nothing happens any more; pages watch the store for what the bin reports.
 */
class BinSession {
  private socket?: WebSocket;
  private timer?: ReturnType<typeof setTimeout>;
  /** Ends what covers the page until the bin answers. */
  private uncover = () => {};

  private get connected() {
    return this.socket !== undefined && this.socket.readyState <= WebSocket.OPEN;
  }

  connect() {
    this.end();
    removeStorageSync(DELIVERED);
    this.socket = new WebSocket(address);
    this.socket.onmessage = ({ data }) => this.hear(String(data));
  }

  /** Tells the bin who stands before it. */
  register(bin: unknown) {
    // The network may have gone and come back while the resident looked for the code.
    if (!this.connected) this.connect();
    this.uncover();
    this.uncover = showLoading({ title: '连接中', mask: true });
    this.wait(BIN_WAITS.answer, SILENT);
    this.say({ object: { id: store.user.userInfo.id }, id: bin, func: 'App.Request.Register' });
  }

  /** Opens one of the bin's compartments. */
  choose(kind: number, bin: string) {
    if (this.connected) this.wait(BIN_WAITS.next, SILENT);
    else this.register(bin);
    this.say({ object: { deviceId: '5', id: kind }, id: bin, func: 'Response.GetButton' });
  }

  /** The resident looks at the compartments, and may have walked away. */
  offerChoice() {
    this.wait(BIN_WAITS.next, '', back);
  }

  /** A reload ends the visit. What has been delivered still shows; otherwise nothing would happen any more. */
  resume() {
    if (this.timer) return;
    const delivered = getStorageSync(DELIVERED);
    if (delivered) store.websocket.$patch(delivered);
    else this.wait(BIN_WAITS.answer, LOST);
  }

  /** A page of the visit closes; with the next one in its place the visit goes on. */
  leave() {
    if (stack.top?.route !== DELIVERING) this.end();
  }

  end() {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.uncover();
    this.hangUp();
    store.websocket.reset();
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
      return this.fail(reply.refused);
    }
    const { code, object, aiEntity } = reply;
    if (code === 200 || object) websocket.websocketMsgFail = false;
    if (code === 200) {
      websocket.reset();
      this.wait(BIN_WAITS.next, SILENT);
      if (stack.top?.route !== DELIVERING) void openPage(DELIVERING);
    }
    if (!object || text.includes('jump')) return;
    websocket.$patch({ btnIndex: aiEntity?.type, message: object });
    if (!isPhoto(object)) return this.wait(BIN_WAITS.next, SILENT);
    setStorageSync(DELIVERED, { btnIndex: aiEntity?.type, message: object });
    this.hangUp();
    this.wait(BIN_WAITS.photo);
  }

  private hangUp() {
    if (!this.socket) return;
    this.socket.onmessage = this.socket.onclose = null;
    this.socket.close();
    this.socket = undefined;
  }

  private wait(time: number, reason = '', leave?: () => unknown) {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.fail(reason, leave), time);
  }

  /** Ends the visit, tells why, and leads to where the next one begins. */
  private fail(reason: string, leave: () => unknown = () => relaunch(HOME)) {
    this.end();
    if (reason) showToast({ title: reason, icon: 'none' });
    void leave();
  }
}

export const binSession = new BinSession();

/** Scans a smart bin's code and registers the resident with the bin. Other codes of ours open their page. */
export async function scanBin() {
  binSession.connect();
  try {
    const text = await phone.scan();
    if (text === undefined) return binSession.end();
    const code = readBinCode(text);
    if (code) return binSession.register(code.id);
    binSession.end();
    const page = await scannedPage(text);
    await openPage(...(page ?? refuse('这不是智能回收箱的二维码')));
  } catch (error) {
    binSession.end();
    throw error;
  }
}
