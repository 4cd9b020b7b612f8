import '../../community/neighbours';
import { regionTree } from '../people/address';
import { accountByPhone, demo, type AccountRow } from '../../base/accounts';
import { insert, row, rows, table } from '../../base/database';
import { kilometres } from '../../town/places';
import { COUNTY, positionOf, type Point, type Position } from '../../town/town';
import { countyAt } from '@/resources/base/region';
import { timeChange } from '@/resources/base/format';
import type { Middleman } from '@/resources/mall/plugins/communityActivity';

/** A neighbour who gathers what others want. `status`: 0 waits for the office, 1 is a captain, 4 was refused. */
interface CaptainRow extends Position {
  account: number;
  status: 0 | 1 | 4;
  name: string;
  mobile: string;
  /** The official code of the county, the place on the map as people call it, and the door. */
  district_id: number;
  location: string;
  detail: string;
  applied_at: string;
  answered_at: string;
  reason: string;
}
export type Captain = CaptainRow & Pick<AccountRow, 'headerimg'> & { store: number };

// A captain's point is a store with one clerk.
table(
  `CREATE TABLE mall_captains (
    account INTEGER PRIMARY KEY REFERENCES accounts, status INTEGER NOT NULL DEFAULT 0, name TEXT NOT NULL,
    mobile TEXT NOT NULL, district_id INTEGER NOT NULL, location TEXT NOT NULL, detail TEXT NOT NULL,
    longitude REAL NOT NULL, latitude REAL NOT NULL, applied_at TEXT NOT NULL, answered_at TEXT NOT NULL DEFAULT '',
    reason TEXT NOT NULL DEFAULT ''
  );
  CREATE TABLE mall_captain_choices (
    account INTEGER PRIMARY KEY REFERENCES accounts, captain INTEGER NOT NULL REFERENCES accounts
  );`,
  () => {
    const neighbour = row<AccountRow>(`SELECT * FROM accounts WHERE name = '吴桂芳'`)!;
    const known = [demo.resident, demo.owner].map((phone) => accountByPhone(phone)!);
    const points: [AccountRow, mobile: string, location: string, detail: string, Point][] = [
      [known[0]!, demo.resident, '滨江花园南门', '3号楼架空层', [0.5, 1.8]],
      [known[1]!, demo.owner, '和平里小区东门', '5号楼门口的信报间', [-0.2, 0.6]],
      [neighbour, '13800130268', '金桂家园活动室', '活动室进门右手', [1.5, 1.4]],
    ];
    for (const [{ id: account, name }, mobile, location, detail, place] of points) {
      const at = timeChange(Date.now() - 90 * 86_400_000);
      insert('mall_captains', {
        ...{ account, status: 1, name, mobile, district_id: COUNTY, location, detail, ...positionOf(place) },
        ...{ applied_at: at, answered_at: at },
      });
      openPoint(account);
    }
  },
);

/** From now on a captain's neighbours pick up at the place that they have named. */
export function openPoint(account: number) {
  const { name, mobile, location, detail, longitude, latitude } = row<CaptainRow>(
    'SELECT * FROM mall_captains WHERE account = ?',
    account,
  )!;
  return insert('mall_stores', {
    ...{ mch: 0, captain: account, name: `${name}的提货点`, phone: mobile, address: location + detail },
    ...{ longitude, latitude, score: 5, hours: '以团长通知为准', description: '' },
    pictures: JSON.stringify(['/images/mall/stores/garden-1.png']),
  });
}

const all = `SELECT mall_captains.*, headerimg, mall_stores.id AS store FROM mall_captains
  JOIN accounts ON accounts.id = account JOIN mall_stores ON captain = account WHERE status = 1`;

/** Somebody as captain; nothing for who is none. */
export const captainOf = (account: number) => row<Captain>(`${all} AND account = ?`, account);

/** All captains, the nearest first where it is known from where somebody asks. */
export function captainsNear(from?: Position) {
  const found = rows<Captain>(`${all} ORDER BY account`);
  return from ? found.sort((one, other) => kilometres(from, one) - kilometres(from, other)) : found;
}

export function shownCaptain(captain: Captain, from?: Position, is_allow_change: 0 | 1 = 1): Middleman {
  const { account, district_id, name, mobile, detail, location, applied_at } = captain;
  const [province = '', city = province, district = city] = countyAt(regionTree(), district_id).map(
    (region) => region.name,
  );
  return {
    ...{ id: account, user_id: account, name, mobile, avatar: captain.headerimg ?? '', location, detail },
    ...{ province, city, district, is_allow_change, apply_at: applied_at },
    ...(from && { distance: Math.round(kilometres(from, captain) * 1000) }),
  };
}

/** Where nobody is a captain, pages say no more than that. */
export const nobody: Middleman = {
  ...{ id: 0, user_id: 0, name: '', mobile: '', avatar: '', province: '', city: '', district: '' },
  ...{ detail: '', location: '附近还没有团长', is_allow_change: 0, apply_at: '' },
};

/**
 * Whose group somebody is in: the captain of the link that has led here, else the one whom they have chosen, else the
 * nearest.
 */
export function captainFor(
  { middleman_id = 0, from }: { middleman_id?: number; from?: Position },
  user?: Pick<AccountRow, 'id'>,
) {
  const linked = middleman_id ? captainOf(middleman_id) : undefined;
  if (linked) return { captain: linked, shown: shownCaptain(linked, from, 0) };
  const choice =
    user && row<{ captain: number }>('SELECT captain FROM mall_captain_choices WHERE account = ?', user.id);
  const captain = (choice && captainOf(choice.captain)) ?? captainsNear(from)[0];
  return captain ? { captain, shown: shownCaptain(captain, from) } : { shown: nobody };
}
