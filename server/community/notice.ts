import * as v from 'valibot';
import { accountByPhone, demo } from '../base/accountRecords';
import { answer, answerAll, notLoggedIn, Refusal } from '../base/answer';
import { insert, row, rows, run, table } from '../base/database';
import { escapeHtml } from '../base/markup';
import { pageOf } from '../base/paging';
import { settings } from '../base/settings';
import { id, sizedPaging } from '../base/shapes';
import { dayIn } from '../base/days';
import { timeChange } from '@/resources/base/format';
import { appName } from '@/resources/base/operator';
import {
  myNotices,
  noticeDetails,
  noticeKinds,
  readMyNotices,
  readSystemNotices,
  recyclingNotice,
  systemNotices,
  type Notice,
  type NoticeDetails,
  type NoticeKind,
  type RelationState,
} from '@/resources/community/notice';

/** Announcements of the office to all users, newest first. */
const announcements: [headline: string, content: string][] = [
  [
    `${appName}商城开张了，积分也能买东西`,
    '新鲜果蔬、居家日用，下单后楼下自提。投放垃圾攒下的积分，可以在里面兑换好物。<a href="/pages/shop/vorn-mall-index/vorn-mall-index">去逛逛</a>',
  ],
  [
    '节假日上门回收照常预约',
    '节假日上门回收不休息，每天八点到二十二点都可以预约。节日里预约的人多，请提前一天选好时间。',
  ],
  [
    '3号楼智能回收箱已恢复使用',
    '3号楼北侧的智能回收箱已经换好新的识别镜头，现在可以照常扫码投放。感谢邻居们这几天的耐心。',
  ],
  [
    '每周六上午南门旧物回收日',
    '周六九点到十二点，南门广场现场称重、当场结算。大件物品请先在应用里预约，回收员会上门搬运。',
  ],
  [
    '厨余垃圾投放时间有调整',
    '从下周一起，厨余垃圾桶每天六点到九点、十七点到二十一点开放，其余时间请投放到3号楼旁的全天投放点。',
  ],
  [
    '读书角来了一批新绘本',
    '3号楼活动室的读书角新添了六十本绘本，周二到周日开放。家里有看完的书，也欢迎送来给小朋友们。',
  ],
  [
    '有害垃圾每月集中收运一次',
    '每月最后一个周日收运有害垃圾。电池、灯管和过期药品请放进红色桶，别和其他垃圾混在一起。',
  ],
];

// The states of a request to share a room.
export const ACCEPTED: RelationState = 0;
export const REFUSED: RelationState = 1;
const PENDING: RelationState = 2;
/** Tells the receiver of a request that its sender has joined another home meanwhile. */
const MOVED = '对方已加入别的住处，申请已失效';

// A notice without an account is an announcement to all users; `notice_readers` has who has read which notice. A notice
// with a `sender` is a request to share a room (`roomId`, `joinsAs`: see `Relation`). Its `state` is the receiver's
// answer, and null once the request was withdrawn.
table(
  `CREATE TABLE notices (
    id INTEGER PRIMARY KEY, account INTEGER REFERENCES accounts, headline TEXT NOT NULL, content TEXT NOT NULL,
    at TEXT NOT NULL, sender INTEGER REFERENCES accounts, roomId INTEGER, joinsAs INTEGER, state INTEGER
  );
  CREATE INDEX notices_of ON notices (account);
  CREATE TABLE notice_readers (
    notice INTEGER NOT NULL REFERENCES notices, account INTEGER NOT NULL REFERENCES accounts,
    PRIMARY KEY (notice, account)
  );`,
  () => {
    const morning = (daysAgo: number) => `${dayIn(-daysAgo)} 09:30:00`;
    announcements.forEach(([headline, content], index) =>
      insert('notices', { headline, content, at: morning(2 * index + 1) }),
    );
    const { id } = accountByPhone(demo.resident)!;
    notify(id, 'certification', '您的业主认证已通过。', undefined, morning(90));
  },
);

/** A request to share a room: an invitation to it, or an application to be admitted. */
interface Relation {
  /** The user who has sent the request. */
  from: number;
  roomId: number;
  /** The role of the user who joins the room's household. */
  joinsAs: number;
}

/** Template tag for the HTML of a notice: escapes all inserted values, such as users' names. */
export const noticeHtml = (parts: TemplateStringsArray, ...values: string[]) =>
  // `reduce` begins with `parts[1]`, which follows `values[0]`.
  parts.reduce((html, part, index) => html + escapeHtml(values[index - 1]!) + part);

let isSeeding = false;
/** Runs a job that adds demo data, without sending the notices that real users would get. */
export function withoutNotices(job: () => unknown) {
  isSeeding = true;
  try {
    job();
  } finally {
    isSeeding = false;
  }
}

/**
 * Sends a notice to a user. Call it in the transaction that causes the notice. `content` is HTML: use `noticeHtml` for
 * texts that users have typed. With a `relation` the notice is a request, which the user can accept or refuse. If `at`
 * is in the future, the notice appears then.
 */
export function notify(
  account: number,
  kind: NoticeKind,
  content: string,
  relation?: Relation,
  at: Date | string | number = Date.now(),
) {
  if (isSeeding) return;
  const { from: sender, ...roomAndRole } = relation ?? {};
  insert('notices', {
    account,
    headline: noticeKinds[kind],
    content,
    at: timeChange(at),
    ...(sender && { sender, ...roomAndRole, state: PENDING }),
  });
}

/** Notifies a user of a decision of the office, after the time that the office takes. */
export const notifyLater = (account: number, kind: NoticeKind, content: string) =>
  notify(account, kind, content, undefined, Date.now() + settings.operatorDelay);

/**
 * Notifies a user of the decision on their application for `aim`, such as "成为队长". If there is a `reason`, the
 * application was refused, else (`''`) accepted. The notice has a link to `page`.
 */
export const notifyOfDecision = (account: number, aim: string, reason: string, page: string) =>
  notify(
    account,
    'system',
    reason
      ? `${noticeHtml`您申请${aim}没有通过审核（${reason}）。`}<a href="${page}">查看详情</a>`
      : `您申请${aim}已通过审核。<a href="${page}">去看看</a>`,
  );

/** Whether the user `from` has sent a request to the user `account` that isn't answered yet. */
export const hasPendingRequest = (from: number, account: number) =>
  Boolean(
    row('SELECT 1 FROM notices WHERE sender = ? AND account = ? AND state = ?', from, account, PENDING),
  );

/**
 * Withdraws the pending requests that a user (`from`) has sent, after the user has joined a home in the role `joinsAs`:
 * users can have only one home in this role. The notices then tell their receivers why, and lose their `sender`: the
 * app shows them as ordinary notices, without buttons. Requests for the user's present homes stay, such as invitations
 * to one of them; `homes` has the ids of these rooms, in all roles.
 */
export const withdrawRequests = (from: number, joinsAs: number, homes: number[]) =>
  run(
    `UPDATE notices SET sender = NULL, state = NULL, content = content || ?
     WHERE sender = ? AND joinsAs = ? AND state = ? AND roomId NOT IN (SELECT value FROM json_each(?))`,
    `<p>${MOVED}。</p>`,
    from,
    joinsAs,
    PENDING,
    JSON.stringify(homes),
  );

const WARNING_START = '<p>您后来加入了';

/**
 * Adds a warning to the pending invitations of a user who has joined a home, whose name is `joinedHome`: by accepting
 * another invitation the user would leave that home. The new warning replaces an earlier one, which is the end of the
 * notice from `WARNING_START` on. Invitations to the user's present homes stay as they are; `homes` has the ids of
 * these rooms.
 */
export const updateInvitations = (account: number, joinsAs: number, homes: number[], joinedHome: string) =>
  run(
    `UPDATE notices SET content = iif(instr(content, ?1), substr(content, 1, instr(content, ?1) - 1), content) || ?2
     WHERE account = ?3 AND joinsAs = ?4 AND state = ?5 AND roomId NOT IN (SELECT value FROM json_each(?6))`,
    WARNING_START,
    `${WARNING_START}${noticeHtml`${joinedHome}`}，同意后就不再属于那里。</p>`,
    account,
    joinsAs,
    PENDING,
    JSON.stringify(homes),
  );

/**
 * Stores a user's answer (`state`) to the request in a notice, and returns the request. A request can be answered only
 * once. Call this in the same transaction as the changes that follow from the answer.
 */
export function answerRequest(notice: number, account: number, state: RelationState): Relation {
  const request = row<Relation & { state: RelationState | null }>(
    `SELECT sender AS "from", roomId, joinsAs, state FROM notices
     WHERE id = ? AND account = ? AND joinsAs IS NOT NULL`,
    notice,
    account,
  );
  if (!request) throw new Refusal('申请不存在', 404);
  if (request.state === null) throw new Refusal(MOVED, 409);
  if (request.state !== PENDING) throw new Refusal('该申请已处理', 409);
  // If two users have sent each other requests for the same room, accepting one of them also accepts the other.
  run(
    `UPDATE notices SET state = ? WHERE id = ?
     OR ? = ${ACCEPTED} AND sender = ? AND account = ? AND roomId = ? AND state = ?`,
    state,
    notice,
    state,
    account,
    request.from,
    request.roomId,
    PENDING,
  );
  return request;
}

/** The columns that the app gets. It expects a fraction of a second after each time: "2026-12-24 08:05:00.0". */
const shownColumns = `id, headline, content, at || '.0' AS time`;
const now = () => timeChange(Date.now());

/**
 * The notices to an account, newest first; if `account` is null, the announcements to all users. In spite of its name,
 * `haveRead` is 1 if the user `reader` hasn't read the notice yet. It is always 0 for visitors, whose `reader` is 0.
 */
const noticesTo = (account: number | null, reader = 0) =>
  rows<Notice>(
    `SELECT ${shownColumns}, ? AND NOT EXISTS (
       SELECT 1 FROM notice_readers WHERE notice = notices.id AND account = ?
     ) AS haveRead FROM notices WHERE account IS ? AND at <= ? ORDER BY at DESC, id DESC`,
    reader,
    reader,
    account,
    now(),
  );

/** Marks all notices to an account as read by the user `reader`, or all announcements if `account` is null. */
const markRead = (account: number | null, reader: number) =>
  void run(
    'INSERT OR IGNORE INTO notice_readers SELECT id, ? FROM notices WHERE account IS ? AND at <= ?',
    reader,
    account,
    now(),
  );

answerAll(systemNotices, v.object(sizedPaging), ({ asked, user }) =>
  pageOf(noticesTo(null, user?.id), asked),
);
answerAll(myNotices, v.object(sizedPaging), ({ asked, user, token }) => {
  // Visitors have no notices; an expired login is refused, so that the app asks for a new one.
  if (token && !user) throw notLoggedIn(token);
  return pageOf(user ? noticesTo(user.id, user.id) : [], asked);
});
answer(readSystemNotices, ({ user }) => markRead(null, user.id));
answer(readMyNotices, ({ user }) => markRead(user.id, user.id));

answerAll(noticeDetails, v.object({ id: id() }), ({ asked, user }) => {
  // `isRefuse` is the state of a request, and not only 1 or 0: `ACCEPTED`, `REFUSED` or `PENDING`.
  const found = row<NoticeDetails>(
    `SELECT ${shownColumns}, sender AS oppositeId, state AS isRefuse FROM notices
     WHERE id = ? AND (account IS NULL OR account = ?) AND at <= ?`,
    asked.id,
    user?.id ?? 0,
    now(),
  );
  if (!found) throw user ? new Refusal('消息不存在', 404) : new Refusal('请先登录', 401);
  if (user) run('INSERT OR IGNORE INTO notice_readers VALUES (?, ?)', found.id, user.id);
  return found;
});

/** The instructions for a pickup: a title, and one long picture. */
answerAll(recyclingNotice, () => ({ value: '回收须知', img: '/images/recycling-notice.png' }));
