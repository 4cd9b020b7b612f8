import { hideLoading, showLoading, showToast } from './dialogs';
import { requireLogin } from './login';
import { HOME, openPage, relaunch, stack } from './pages';
import { atPort, baseUrl, settings } from './settings';
import { refuse } from './work';
import { phone } from '@/phone';
import {
  BIN_PATH,
  isPhoto,
  readBinCode,
  readBinReply,
  type BinButtonMessage,
  type BinRegisterMessage,
} from '@/resources/bin';
import { store } from '@/store';

const DELIVERING = 'pages/garbage-delivery/delivering/delivering';
const address = atPort(baseUrl, settings.binPort).replace(/^http/, 'ws') + BIN_PATH;

/** In milliseconds: for the bin's first answer, for each report after it, and for a look at the photo. */
const patience = { answer: 15_000, report: 180_000, photo: 1_800_000 };

const LOST = '回收箱连接中断，请重新扫码';
const SILENT = '回收箱没有响应，请重新扫码';

const goHome = () => relaunch(HOME);

/**
 * A resident's visit to a smart bin. It owns the connection and the one timer that ends a visit on which
 * nothing happens any more; pages watch the store for what the bin reports.
 */
class BinSession {
  private socket?: WebSocket;
  private timer?: ReturnType<typeof setTimeout>;

  get running() {
    return this.timer !== undefined;
  }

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
    showLoading({ title: '连接中', mask: true });
    this.wait(patience.answer, SILENT);
    this.say({ object: { id: store.user.userInfo.id }, id: bin, func: 'App.Request.Register' });
  }

  /** Opens one of the bin's compartments. */
  choose(kind: number, bin: string) {
    if (!this.connected) return this.fail(LOST);
    this.expectReport();
    this.say({ object: { deviceId: '5', id: kind }, id: bin, func: 'Response.GetButton' });
  }

  /** Nobody waits for a silent bin for ever. */
  expectReport(leave: () => unknown = goHome) {
    this.wait(patience.report, SILENT, leave);
  }

  end() {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.hangUp();
    store.websocket.reset();
  }

  private say(message: BinRegisterMessage | BinButtonMessage) {
    const socket = this.socket!;
    const send = () => socket.send(JSON.stringify(message));
    socket.onclose = () => this.fail(LOST);
    if (socket.readyState === WebSocket.OPEN) send();
    else socket.onopen = send;
  }

  private hear(text: string) {
    const { websocket } = store;
    hideLoading();
    const reply = readBinReply(text);
    if ('refused' in reply) {
      this.fail(reply.refused);
      websocket.websocketMsgFail = true;
      return;
    }
    if (reply.code === 200) {
      websocket.reset();
      websocket.websocketMsgFail = false;
      this.expectReport();
      if (stack.top?.route !== DELIVERING) void openPage(DELIVERING);
    }
    if (!reply.object) return;
    websocket.websocketMsgFail = false;
    if (text.includes('jump')) return;
    websocket.$patch({ btnIndex: reply.aiEntity?.type, message: reply.object });
    if (!isPhoto(reply.object)) return this.expectReport();
    this.hangUp();
    this.wait(patience.photo);
  }

  private hangUp() {
    if (!this.socket) return;
    this.socket.onopen = this.socket.onmessage = this.socket.onclose = null;
    this.socket.close();
    this.socket = undefined;
  }

  private wait(time: number, reason = '', leave: () => unknown = goHome) {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.fail(reason, leave), time);
  }

  /** Ends the visit, tells why, and leads to where the next one begins. */
  private fail(reason: string, leave: () => unknown = goHome) {
    this.end();
    hideLoading();
    if (reason) showToast({ title: reason, icon: 'none' });
    void leave();
  }
}

export const binSession = new BinSession();

/** Scans a smart bin's code and registers the resident with the bin. */
export async function scanBin() {
  requireLogin();
  binSession.connect();
  try {
    const text = await phone.scan();
    if (text === undefined) return binSession.end();
    const code = readBinCode(text) ?? refuse('这不是智能回收箱的二维码');
    binSession.register(code.id);
  } catch (error) {
    binSession.end();
    throw error;
  }
}
