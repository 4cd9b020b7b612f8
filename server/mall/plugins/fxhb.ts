import * as v from 'valibot';
import { IS_NEIGHBOUR_SQL } from '../../community/neighbourSeeds';
import { findGoods, shownGoods } from '../goods/goods';
import { unguessableNumber } from '../people/card';
import { couponRecord, couponsFrom, giveCoupon } from '../people/coupon';
import { join } from '../plugins';
import { runWithTicket, ticket, resultOfTicket } from '../tickets';
import { accountByPhone, demo, onAccountsMerged, type AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, run, table } from '../../base/database';
import { id } from '../../base/shapes';
import { numbered } from '../../base/markup';
import { centsText, dateText, timeChange } from '@/resources/base/format';
import { HOUR } from '@/resources/base/time';
import {
  divideRandomly,
  joinPacket,
  NEW_PACKET,
  packetConfig,
  packetDetail,
  packetGoods,
  packetJoined,
  PACKETS_A_DAY,
  type Packet,
} from '@/resources/mall/plugins/fxhb';

/**
 * Shared packets (拆红包): a user starts a packet and shares it. Once enough friends have joined, its amount is divided
 * among them at random, and each gets a coupon worth their share.
 */

/** The coupon in which shares are paid out. */
const COUPON = '拆红包满减券';

interface PacketRow {
  id: number;
  /** The user who has started the packet. */
  account: number;
  /** The amount to divide, in cents. */
  total: number;
  /** The number of people that it takes, including the one who has started it. */
  people: number;
  /** In milliseconds since 1970. */
  ends: number;
  /** The day on which it was divided; empty before that. */
  divided: string;
}

// mall_packet_people has the people in each packet: `share` is what each has got, in cents, and `seen` is 1 once they
// have seen that.
table(
  `CREATE TABLE mall_packets (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, total INTEGER NOT NULL,
    people INTEGER NOT NULL, ends INTEGER NOT NULL, divided TEXT NOT NULL DEFAULT ''
  );
  CREATE TABLE mall_packet_people (
    id INTEGER PRIMARY KEY, packet INTEGER NOT NULL REFERENCES mall_packets,
    account INTEGER NOT NULL REFERENCES accounts, share INTEGER NOT NULL DEFAULT 0, seen INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX mall_packet_people_in ON mall_packet_people (packet);
  CREATE INDEX mall_packet_people_of ON mall_packet_people (account);`,
  () => {
    insert('mall_coupons', {
      name: COUPON,
      // `payShares` gives each coupon an amount of its own.
      off: 0,
      least: 59_00,
      days: 15,
      rule: '拆红包所得，每单限用一张，不找零，不兑换现金。',
    });
    // The demo resident and four neighbours have divided a larger packet. Its id is 1, by which the tests open it
    // (`detail.example.json`).
    const resident = accountByPhone(demo.resident)!;
    const packet = startPacket(resident, { total: 30_00, people: 5, time: HOUR }, 1);
    // Any four simulated neighbours: they have a picture, and no phone number to log in with.
    const neighboursSql = `SELECT id FROM accounts WHERE ${IS_NEIGHBOUR_SQL} LIMIT 4 OFFSET 1`;
    for (const { id } of rows<{ id: number }>(neighboursSql)) addPerson(packet, id);
    payShares(packet, [8_88, 9_60, 5_52, 3_80, 2_20]);
    // Dated yesterday, so that it doesn't count for today's limit.
    run(
      'UPDATE mall_packets SET divided = ? WHERE id = ?',
      dateText(new Date(Date.now() - 24 * HOUR)),
      packet,
    );
    // The demo coupon stays valid for half a year.
    run(
      'UPDATE mall_coupons_taken SET until = ? WHERE cause = ?',
      timeChange(Date.now() + 4320 * HOUR),
      causeOf(packet),
    );
  },
);

/** SQL condition for packets that still need people; takes the current time. */
const IS_OPEN = `divided = '' AND ends > ?`;

/** Adds a person to a packet. The daily limit also counts open packets, as they may still be divided today. */
function addPerson(packet: number, account: number) {
  const { count } = row<{ count: number }>(
    `SELECT count(*) AS count FROM mall_packet_people AS person JOIN mall_packets AS packet ON packet.id = person.packet
     WHERE person.account = ? AND (divided = ? OR ${IS_OPEN})`,
    account,
    dateText(new Date()),
    Date.now(),
  )!;
  if (count >= PACKETS_A_DAY)
    throw new Refusal(`每人每天最多瓜分${PACKETS_A_DAY}个红包，还在等好友的也算在内`);
  insert('mall_packet_people', { packet, account });
}

/** Starts a packet. Its id is a random number, so that only people who were sent the link can join. */
function startPacket(
  { id: account }: AccountRow,
  { total, people, time } = NEW_PACKET,
  id = unguessableNumber(),
) {
  const packet = insert('mall_packets', { id, account, total, people, ends: Date.now() + time });
  addPerson(packet, account);
  return packet;
}

/** The people in a packet, in the order in which they have joined. */
const peopleOf = (packet: number) =>
  rows<{ account: number; share: number; name: string; headerimg: string | null }>(
    `SELECT account, share, name, headerimg FROM mall_packet_people JOIN accounts ON accounts.id = account
     WHERE packet = ? ORDER BY mall_packet_people.id`,
    packet,
  );

/** The name of a packet on the coupons that it has brought. */
const causeOf = (packet: number) => `packet ${packet}`;
const couponId = () => row<{ id: number }>('SELECT id FROM mall_coupons WHERE name = ?', COUPON)!.id;

/** Divides a packet: everybody in it gets a coupon worth their share, in cents. */
function payShares(packet: number, shares: number[]) {
  const daysUntilValid = 0;
  peopleOf(packet).forEach(({ account }, index) => {
    const cents = shares[index]!;
    run('UPDATE mall_packet_people SET share = ? WHERE packet = ? AND account = ?', cents, packet, account);
    giveCoupon(account, couponId(), daysUntilValid, causeOf(packet), cents);
  });
  run('UPDATE mall_packets SET divided = ? WHERE id = ?', dateText(new Date()), packet);
}

function packetOf(id: number) {
  const packet = row<PacketRow>('SELECT * FROM mall_packets WHERE id = ?', id);
  if (!packet) throw new Refusal('红包不存在', 404);
  return packet;
}

/** The state of a packet. 0: open. 1: divided. 2: its time ended before enough people had joined. */
const statusOf = ({ divided, ends }: PacketRow) => (divided ? 1 : ends > Date.now() ? 0 : 2);
const isIn = (packet: number, user?: AccountRow) =>
  peopleOf(packet).some(({ account }) => account === user?.id);

/**
 * The id of a packet that the user has joined, and that meets the SQL condition `where`. If there are several, it
 * prefers one that the user has started.
 */
const joinedPacket = ({ id }: AccountRow, where: string, ...values: number[]) =>
  row<{ id: number }>(
    `SELECT packet.id FROM mall_packet_people AS person JOIN mall_packets AS packet ON packet.id = person.packet
     WHERE person.account = ? AND ${where} ORDER BY packet.account <> person.account, person.id`,
    id,
    ...values,
  )?.id;

/** The open packet in which the user waits for more people. */
const openPacketOf = (user: AccountRow) => joinedPacket(user, IS_OPEN, Date.now());
/** A packet that was divided, and whose result the user hasn't seen yet. */
const unseenResultFor = (user: AccountRow) => joinedPacket(user, `divided <> '' AND seen = 0`);

// When two accounts in the same undivided packet are merged, the person counts once. Divided packets stay as they are.
onAccountsMerged((...both) =>
  run(
    `DELETE FROM mall_packet_people WHERE account IN (?, ?) AND packet IN (SELECT id FROM mall_packets WHERE divided = '')
       AND id NOT IN (SELECT min(id) FROM mall_packet_people WHERE account IN (?, ?) GROUP BY packet)`,
    ...both,
    ...both,
  ),
);

/** Joins a packet, and divides it if that completes it. */
function joinOpenPacket(packet: PacketRow, user: AccountRow) {
  if (isIn(packet.id, user)) return;
  const status = statusOf(packet);
  if (status) throw new Refusal(status === 1 ? '很遗憾，该红包已被瓜分完了' : '超过规定时间，该红包不能拆了');
  addPerson(packet.id, user.id);
  if (peopleOf(packet.id).length === packet.people)
    payShares(packet.id, divideRandomly(packet.total, packet.people));
}

join({
  deals: { name: '拆红包', picture: 'packet', page: '/plugins/fxhb/detail/detail', place: 130 },
});

/** `user_activity_id` is the id of a packet; 0 if the user has opened the page without a link. */
const packetQuery = v.object({ user_activity_id: id() });

answerAll(packetConfig, packetQuery, ({ asked: { user_activity_id }, user }) => {
  const config = {
    share_title: `${centsText(NEW_PACKET.total)}元红包，就差你来拆`,
    share_pic_url: '/images/mall/packet.png',
    count_price: centsText(NEW_PACKET.total),
    remark: numbered(
      `打开红包后，把它分享给邻居。${NEW_PACKET.time / HOUR}小时内凑够${NEW_PACKET.people}个人，每个人都能分到一份，金额随机。`,
      '分到的红包是优惠券，直接发到账户，付款时可以使用。',
      '时间到了人数还不够，这一次的红包就作废。您可以重新发起。',
      '同一个红包，每位邻居只能拆一次。手上的红包拆完了，才能再发起下一个。',
      `每人每天最多瓜分${PACKETS_A_DAY}个红包，还在等好友的也算在内。`,
    ),
  };
  // By a link: the packet is shown at once if the user has joined it, or if it isn't open any more (`statusOf` isn't
  // 0). Otherwise the page first invites the user to join.
  const isShownAtOnce =
    user_activity_id && (isIn(user_activity_id, user) || statusOf(packetOf(user_activity_id)));
  // Without a link: the user's open packet, or else one whose result they haven't seen.
  const shownId = user_activity_id
    ? isShownAtOnce && user_activity_id
    : user && (openPacketOf(user) ?? unseenResultFor(user));
  return { config, ...(shownId && { user_activity_id: shownId }) };
});

// Without an id the user continues their open packet, or starts a new one.
answer(joinPacket, packetQuery, ({ asked: { user_activity_id }, user }) =>
  runWithTicket(user, () => {
    if (user_activity_id) joinOpenPacket(packetOf(user_activity_id), user);
    return { user_activity_id: user_activity_id || (openPacketOf(user) ?? startPacket(user)) };
  }),
);
answer(packetJoined, ticket, ({ asked, user }) => resultOfTicket(user, asked));

answerAll(packetDetail, packetQuery, ({ asked: { user_activity_id }, user }): Packet => {
  const packet = packetOf(user_activity_id);
  const people = peopleOf(packet.id);
  const hasJoined = people.some(({ account }) => account === user?.id);
  const luckiest = packet.divided && people.reduce((best, one) => (one.share > best.share ? one : best));
  const { min_price, page_url } = couponRecord(couponId());
  const [coupon] = user ? couponsFrom(user.id, causeOf(packet.id)) : [];
  // With the coupon, the page shows the user the result.
  if (coupon)
    run('UPDATE mall_packet_people SET seen = 1 WHERE packet = ? AND account = ?', packet.id, user!.id);
  return {
    status: statusOf(packet),
    is_join: hasJoined ? 1 : 0,
    // How many people are missing.
    user_num: packet.people - people.length,
    list: people.map((one) => ({
      avatar: one.headerimg ?? '',
      nickname: one.name,
      get_price: centsText(one.share),
      is_best: one === luckiest,
    })),
    coupon_total_money: centsText(packet.total),
    // Seconds until the packet ends.
    reset_time: Math.max(0, Math.ceil((packet.ends - Date.now()) / 1000)),
    user_price: centsText(coupon?.off ?? 0),
    min_price,
    page_url,
    // 1: valid. 2: used. 3: expired, or the user has no coupon.
    coupon_status: coupon?.status ?? 3,
  };
});

/** Suggests goods to spend the coupon on: the best-selling ones. */
answerAll(packetGoods, ({ user }) => ({
  list: shownGoods(
    findGoods(`type = 'goods' AND onShelf = 1 AND negotiable = 0 ORDER BY sold DESC, id DESC LIMIT 8`),
    user,
  ),
}));
