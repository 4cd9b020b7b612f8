import { confirm, showLoading, showToast } from '@/core/dialogs';
import { listen } from '@/core/events';
import { bringPage, closePage, openPage, stack } from '@/core/pages';
import { baseUrl, settings } from '@/core/settings';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import { scannedPage } from '@/links/target';
import { phone } from '@/phone';
import {
  BIN_PATH,
  BIN_TIMEOUTS,
  isPhoto,
  readBinCode,
  readBinReply,
  type BinButtonMessage,
  type BinRegisterMessage,
} from '@/resources/recycling/bin';
import { store } from '@/store';
import { atPort } from '@/resources/base/call';
import { refuse } from '@/core/actions';

/** The page that shows a resident what the bin reports during a visit. */
export const VISIT_PAGE = 'pages/garbage-delivery/delivering/delivering';

const address = atPort(baseUrl, settings.binPort).replace(/^http/, 'ws') + BIN_PATH;

const RECORDS = 'pages/owner/record/record';

/** The storage key of the bin's last report, which the page shows again after a reload. */
const REPORTED = 'delivered';

const CONNECTION_LOST = '回收箱连接中断';
const NO_RESPONSE = '回收箱没有响应';

const visitPage = () => stack.pages.find(({ route }) => route === VISIT_PAGE);
/** Closes the page of the visit, unless the resident has opened another page above it. */
async function closeVisit() {
  const page = visitPage();
  // `shown` is also true while the whole app is in the background.
  if (page?.shown) await closePage(page);
}

/**
 * A resident's visit to a smart bin:
 *
 * 1. `register` tells the bin who the resident is.
 * 2. The bin answers 200: the resident can drop the waste, and the visit's page opens.
 * 3. The bin reports what it has recognised, and at last the address of its photo.
 *
 * The session holds the connection, and a timer: it ends the visit if the bin stays silent, or closes the visit's page
 * some time after the photo. The bin's reports go to the store (`store.websocket`), where the visit's page reads them.
 * When the visit ends, that page closes, but only while it is in front.
 */
class BinSession {
  private socket?: WebSocket;
  private timer?: ReturnType<typeof setTimeout>;
  /** The visit's page is loading, and will open over any other page. */
  private isPageOpening = false;
  /** Closes the visit's page and shows why the visit has ended; called once that page is in front. */
  private reportEnd?: () => unknown;
  /** Removes the loading overlay that covers the page until the bin answers. */
  private uncover = () => {};

  private get connected() {
    return this.socket !== undefined && this.socket.readyState <= WebSocket.OPEN;
  }

  /** Opens a new connection to the smart bins. Ends an earlier visit. */
  connect() {
    this.end();
    this.socket = new WebSocket(address);
    this.socket.onmessage = ({ data }) => this.handleMessage(String(data));
  }

  /** Sends the resident's id to a bin. `bin` is the bin's id, from its QR code. */
  register(bin: unknown) {
    // The connection may have been lost while the resident was looking for the code.
    if (!this.connected) this.connect();
    this.uncover();
    this.uncover = showLoading({ title: '连接中', mask: true });
    this.startTimeout(BIN_TIMEOUTS.answer);
    this.send({ object: { id: store.user.userInfo.id }, id: bin, func: 'App.Request.Register' });
  }

  /** Opens the bin's compartment for a kind of waste (`binKinds`). */
  choose(kind: number, bin: string) {
    // The bin only opens for a resident that it knows.
    this.register(bin);
    // The bins expect the same `deviceId` from everybody.
    this.send({ object: { deviceId: '5', id: kind }, id: bin, func: 'Response.GetButton' });
  }

  /**
   * Called when the visit's page comes to the front. A reload of the app ends the visit: if the bin has already sent
   * its photo, the page shows that, otherwise the visit has failed.
   */
  resume() {
    const wasReloaded = !this.timer && !this.socket && !this.reportEnd;
    if (wasReloaded) {
      const reported = getStorageSync(REPORTED);
      if (reported) store.websocket.$patch(reported);
      if (!isPhoto(store.websocket.message)) this.fail(CONNECTION_LOST);
    }
    void this.reportEnd?.();
  }

  /**
   * Called when the visit's page is unmounted. Ends the visit, unless that page is still open: then it is only mounted
   * anew, such as after an error.
   */
  leave() {
    if (!visitPage()) this.end();
  }

  /** Ends the visit without a message. */
  end() {
    clearTimeout(this.timer);
    this.timer = this.reportEnd = undefined;
    this.uncover();
    this.closeSocket();
    store.websocket.reset();
    removeStorageSync(REPORTED);
  }

  /** Ends the visit, closes its page, and then shows a message. Without that page, shows the message at once. */
  stop(showMessage: () => unknown = () => {}) {
    this.end();
    const page = visitPage();
    if (!page && !this.isPageOpening) return void showMessage();
    this.reportEnd = async () => {
      this.reportEnd = undefined;
      await closeVisit();
      showMessage();
    };
    // While another page or another app covers the visit's page, `resume` does this later.
    if (page?.inFront) void this.reportEnd();
  }

  private send(message: BinRegisterMessage | BinButtonMessage) {
    const socket = this.socket!;
    const sendNow = () => socket.send(JSON.stringify(message));
    socket.onclose = () => this.fail(CONNECTION_LOST);
    if (socket.readyState === WebSocket.OPEN) sendNow();
    else socket.addEventListener('open', sendNow);
  }

  private handleMessage(text: string) {
    const { websocket } = store;
    this.uncover();
    const reply = readBinReply(text);
    if ('refused' in reply) {
      websocket.websocketMsgFail = true;
      return this.stop(() => showToast({ title: reply.refused }));
    }
    const { code, object, aiEntity } = reply;
    if (code === 200 || object) websocket.websocketMsgFail = false;
    // The resident can drop the waste.
    if (code === 200) {
      websocket.reset();
      this.startTimeout(BIN_TIMEOUTS.next);
      void this.openVisitPage();
    }
    // Messages with the word "jump" are no reports for the resident.
    if (!object || text.includes('jump')) return;
    // `object` is the report: a text, or the photo's URL. `btnIndex` is the kind of waste that the bin has recognised
    // (`binKinds`).
    const reported = { btnIndex: aiEntity?.type, message: object };
    websocket.$patch(reported);
    setStorageSync(REPORTED, reported);
    if (!isPhoto(object)) return this.startTimeout(BIN_TIMEOUTS.next);
    // The photo is the last report: shows it for a while, then closes the page.
    this.closeSocket();
    clearTimeout(this.timer);
    this.timer = setTimeout(closeVisit, BIN_TIMEOUTS.photo);
  }

  private async openVisitPage() {
    if (visitPage()) return;
    this.isPageOpening = true;
    await bringPage(VISIT_PAGE);
    this.isPageOpening = false;
    // If the page's code couldn't be loaded, there is nothing to wait for.
    if (!visitPage()) void this.reportEnd?.();
  }

  private closeSocket() {
    if (!this.socket) return;
    this.socket.onmessage = this.socket.onclose = null;
    this.socket.close();
    this.socket = undefined;
  }

  /** The visit fails if the bin doesn't send anything within `milliseconds`. */
  private startTimeout(milliseconds: number) {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.fail(NO_RESPONSE), milliseconds);
  }

  /**
   * Ends the visit after a failure. If the bin has already reported garbage, the drop counts: offers to show the
   * records.
   */
  private fail(reason: string) {
    const hasReported = Boolean(store.websocket.message);
    this.stop(async () => {
      if (!hasReported) return showToast({ title: `${reason}，请重新扫码` });
      const choice = { cancelText: '知道了', confirmText: '查看记录' };
      if (await confirm(`${reason}，\n投放结果请看投放记录`, choice)) await openPage(RECORDS);
    });
  }
}

export const binSession = new BinSession();

// A visit ends with the login: the next user has nothing to do with it.
listen('loggedOut', () => binSession.stop());

/** Scans the code of a smart bin, and registers the resident there. The app's other codes open their page. */
export async function scanBin() {
  const page = stack.top!;
  // Connects while the resident is scanning.
  binSession.connect();
  try {
    const text = await phone.scan();
    if (text === undefined) return binSession.end();
    const code = readBinCode(text);
    if (code) return binSession.register(code.id);
    binSession.end();
    const target = (await scannedPage(text)) ?? refuse('这不是智能回收箱的二维码');
    if (page === stack.top) await openPage(...target);
  } catch (error) {
    binSession.end();
    throw error;
  }
}
