import '../../community/neighbourSeeds';
import '../goods/store';
import '../orders/handover';
import { regionTree } from '../people/address';
import { simulatedStepForAll } from '../simulatedOffice';
import {
  accountByPhone,
  demo,
  onAccountsMerged,
  remainingAccountId,
  type AccountRow,
} from '../../base/accountRecords';
import { Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { kilometres } from '../../town/places';
import { COUNTY, positionOf, type Point, type Position } from '../../town/town';
import { daysAgo } from '../../base/days';
import { notifyOfDecision } from '../../community/notice';
import { countyAt, isNameless } from '@/resources/base/region';
import { timeChange } from '@/resources/base/format';
import { lettersOf } from '@/resources/mall/pages/formField';
import type { CaptainForm } from '@/resources/mall/community/center';
import { NO_CAPTAIN, type Middleman } from '@/resources/mall/community/activity';

/** Values for the `status` of a captain or applicant. */
const APPLIED = 0;
const ACCEPTED = 1;
const REFUSED = 4;

/**
 * A captain of the neighbours' group buy, or an application to become one. Neighbours order in the captain's group, and
 * pick up the goods at the captain's door.
 */
interface CaptainRow extends CaptainForm {
  account: number;
  status: typeof APPLIED | typeof ACCEPTED | typeof REFUSED;
  applied_at: string;
  answered_at: string;
  /** Why the office has refused the application. */
  reason: string;
  /** 1: a captain of the seeds; simulated neighbours order in their groups. */
  known: 0 | 1;
}
/** An accepted captain, with their picture and the id of their pickup point (`store`). */
export type Captain = CaptainRow & Pick<AccountRow, 'headerimg'> & { store: number };

// A captain's pickup point is a store in mall_stores, with the captain as its only clerk. mall_captain_choices has the
// captain whom each user (`account`) has chosen.
table(
  `CREATE TABLE mall_captains (
    account INTEGER PRIMARY KEY REFERENCES accounts, status INTEGER NOT NULL DEFAULT 0, name TEXT NOT NULL,
    mobile TEXT NOT NULL, district_id INTEGER NOT NULL, location TEXT NOT NULL, detail TEXT NOT NULL,
    longitude REAL NOT NULL, latitude REAL NOT NULL, applied_at TEXT NOT NULL, answered_at TEXT NOT NULL DEFAULT '',
    reason TEXT NOT NULL DEFAULT '', known INTEGER NOT NULL DEFAULT 0
  );
  CREATE TABLE mall_captain_choices (
    account INTEGER PRIMARY KEY REFERENCES accounts, captain INTEGER NOT NULL REFERENCES accounts
  );`,
  () => {
    const neighbour = row<AccountRow>(`SELECT * FROM accounts WHERE name = '吴桂芳'`)!;
    const demoCaptains = [demo.resident, demo.owner].map((phone) => accountByPhone(phone)!);
    /** `place` is in blocks of the demo's town, east and south of its middle. */
    const pickupPoints: [
      captain: AccountRow,
      mobile: string,
      location: string,
      detail: string,
      place: Point,
    ][] = [
      [demoCaptains[0]!, demo.resident, '滨江花园南门', '3号楼架空层', [0.5, 1.8]],
      [demoCaptains[1]!, demo.owner, '和平里小区东门', '5号楼门口的信报间', [-0.2, 0.6]],
      [neighbour, '13800130268', '金桂家园', '活动室进门右手', [1.5, 1.4]],
    ];
    for (const [{ id: account, name }, mobile, location, detail, place] of pickupPoints) {
      const since = daysAgo(90);
      insert('mall_captains', {
        account,
        status: ACCEPTED,
        name,
        mobile,
        district_id: COUNTY,
        location,
        detail,
        ...positionOf(place),
        applied_at: since,
        answered_at: since,
        known: 1,
      });
      openPickupPoint(account);
    }
  },
);

export const applicationOf = (account: number) =>
  row<CaptainRow>('SELECT * FROM mall_captains WHERE account = ?', account);

/** A user applies to become a captain; the office answers later. */
export const submitApplication = (account: number, form: CaptainForm) =>
  transaction(() => {
    const before = applicationOf(account)?.status;
    if (before === APPLIED) throw new Refusal('申请正在审核，请耐心等待');
    if (before === ACCEPTED) throw new Refusal('您已经是团长了');
    run('DELETE FROM mall_captains WHERE account = ?', account);
    insert('mall_captains', { account, ...form, applied_at: timeChange(Date.now()) });
    reviewLater(account);
  });

/** Has the simulated office decide on an application after a while: it refuses those without a full name. */
const reviewLater = simulatedStepForAll('community captain', (account) => {
  const application = applicationOf(account);
  if (application?.status !== APPLIED) return;
  const reason = lettersOf(application.name).length < 2 ? '姓名不完整，请填写真实姓名' : '';
  run(
    'UPDATE mall_captains SET status = ?, reason = ?, answered_at = ? WHERE account = ?',
    reason ? REFUSED : ACCEPTED,
    reason,
    timeChange(Date.now()),
    account,
  );
  if (!reason) openPickupPoint(account);
  notifyOfDecision(account, '成为团长', reason, '/plugins/community/apply/apply');
});

// When two accounts are merged, the better application is kept: an accepted one, else one that waits for its answer.
// If both accounts have a pickup point, that of `into` remains, and the orders of the other one move there.
onAccountsMerged((from, into) => {
  const [best, other] = rows<CaptainRow>(
    `SELECT * FROM mall_captains WHERE account IN (?, ?) ORDER BY status = ${ACCEPTED} DESC, status, account = ? DESC`,
    from,
    into,
    into,
  );
  if (other) run('DELETE FROM mall_captains WHERE account = ?', other.account);
  const pickupPointSql = 'SELECT id FROM mall_stores WHERE captain = ?';
  for (const records of ['mall_orders', 'mall_handovers'])
    run(
      `UPDATE ${records} SET store = (${pickupPointSql})
       WHERE store = (${pickupPointSql}) AND EXISTS (${pickupPointSql})`,
      into,
      from,
      into,
    );
  // The review was requested for the account that has applied. The merge may delete that account.
  if (best?.status === APPLIED) reviewLater(into);
});

/** Creates the pickup point of a new captain, at the place that they have named in their application. */
export function openPickupPoint(account: number) {
  const { name, mobile, location, detail, longitude, latitude } = row<CaptainRow>(
    'SELECT * FROM mall_captains WHERE account = ?',
    account,
  )!;
  return insert('mall_stores', {
    mch: 0,
    captain: account,
    name: `${name}的提货点`,
    phone: mobile,
    address: location + detail,
    longitude,
    latitude,
    score: 5,
    hours: '以团长通知为准',
    description: '',
    pictures: JSON.stringify(['/images/mall/community/point.png']),
  });
}

/** Finds accepted captains; further conditions can follow. */
const CAPTAINS_SQL = `SELECT mall_captains.*, headerimg, mall_stores.id AS store FROM mall_captains
  JOIN accounts ON accounts.id = account JOIN mall_stores ON captain = account WHERE status = ${ACCEPTED}`;

/** The captain with this account; undefined if the user isn't one. */
export const captainOf = (account: number) => row<Captain>(`${CAPTAINS_SQL} AND account = ?`, account);

/** The captain's own record, for calls that only captains may make: refuses other users. */
export function ownCaptain({ id }: Pick<AccountRow, 'id'>) {
  const captain = captainOf(id);
  if (!captain) throw new Refusal('您还不是团长', 403);
  return captain;
}

/** The captains in whose groups simulated neighbours order. */
export const seedCaptains = () => rows<Captain>(`${CAPTAINS_SQL} AND known = 1 ORDER BY account`);

/** At most `most` captains, the nearest to `from` first; without a position in the order of their accounts. */
export function captainsNear(from?: Position, most = 50) {
  if (!from) return rows<Captain>(`${CAPTAINS_SQL} ORDER BY account LIMIT ?`, most);
  const { longitude, latitude } = from;
  // A degree to the east is shorter than a degree to the north. Squared, as the distances below.
  const eastScale = Math.cos((latitude * Math.PI) / 180) ** 2;
  const squaredDistance = (column: string) => `(mall_captains.${column} - ?) * (mall_captains.${column} - ?)`;
  return rows<Captain>(
    `${CAPTAINS_SQL} ORDER BY ${squaredDistance('longitude')} * ? + ${squaredDistance('latitude')}, account LIMIT ?`,
    longitude,
    longitude,
    eastScale,
    latitude,
    latitude,
    most,
  );
}

/** A captain as pages show them. `is_allow_change` 0: the buyer can't choose another one. */
export function shownCaptain(captain: Captain, from?: Position, is_allow_change: 0 | 1 = 1): Middleman {
  const { account, district_id, name, mobile, detail, location, applied_at } = captain;
  const regions = countyAt(regionTree(), district_id);
  // The city level of a municipality has no name of its own: it gets that of the province.
  const names = regions.map((region) => (isNameless(region) ? regions[0]! : region).name);
  const [province = '', city = province, district = city] = names;
  return {
    id: account,
    user_id: account,
    name,
    mobile,
    avatar: captain.headerimg ?? '',
    location,
    detail,
    province,
    city,
    district,
    is_allow_change,
    apply_at: applied_at,
    ...(from && { distance: Math.round(kilometres(from, captain) * 1000) }),
  };
}

/**
 * The captain in whose group a user orders, also as pages show them (`shown`). This is the first of:
 *
 * - the captain named by the link that the user has followed (`middleman_id`)
 * - the captain whom the user has chosen
 * - the user, if they are a captain
 * - the captain nearest to `from`
 */
export function captainFor(
  { middleman_id = 0, from }: { middleman_id?: number; from?: Position },
  user?: Pick<AccountRow, 'id'>,
) {
  // The account in an old link may have been merged into another one.
  const linked = middleman_id ? captainOf(Number(remainingAccountId(String(middleman_id)))) : undefined;
  // 0: the user can't choose another captain.
  if (linked) return { captain: linked, shown: shownCaptain(linked, from, 0) };
  const choice =
    user && row<{ captain: number }>('SELECT captain FROM mall_captain_choices WHERE account = ?', user.id);
  const captain =
    (choice && captainOf(choice.captain)) ?? (user && captainOf(user.id)) ?? captainsNear(from, 1)[0];
  return captain ? { captain, shown: shownCaptain(captain, from) } : { shown: NO_CAPTAIN };
}
