import * as v from 'valibot';
import { accountByPhone, demo } from '../base/accountRecords';
import { answer, Refusal } from '../base/answer';
import { insert, row, rows, run, table } from '../base/database';
import { limitAndOffset } from '../base/paging';
import { maybe, sizedPaging, text, unread } from '../base/shapes';
import { communities } from '../town/places';
import { daysAgo } from '../base/days';
import { roles } from '@/resources/account/account';
import { timeChange } from '@/resources/base/format';
import {
  devices,
  myCleanings,
  REASON_LENGTH,
  reportRepair,
  type Cleaning,
  type Device,
  type Repair,
} from '@/resources/community/device';

// The estates' devices, such as smart bins, with their repairs, and the cleanings of bins. `conditionCode` is "1" if a
// device works, "0" if it needs a repair.
table(
  `CREATE TABLE devices (
    id TEXT PRIMARY KEY, facilityName TEXT NOT NULL, model TEXT NOT NULL, address TEXT NOT NULL,
    area TEXT NOT NULL, conditionCode TEXT NOT NULL, img TEXT
  );
  CREATE TABLE repairs (
    id INTEGER PRIMARY KEY, device TEXT NOT NULL REFERENCES devices, repairman TEXT NOT NULL,
    remark TEXT NOT NULL, time TEXT NOT NULL
  );
  CREATE TABLE cleanings (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, address TEXT NOT NULL,
    time TEXT NOT NULL
  );`,
  () => {
    const kinds: [name: string, model: string][] = [
      ['智能回收箱', 'VB-4A'],
      ['厨余垃圾桶', 'VK-240'],
      ['有害垃圾箱', 'VH-60'],
    ];
    /** The reasons for repairs. */
    const reasons = ['识别镜头起雾', '投放口卡住', '称重不准'];
    for (let number = 0; number < 12; number++) {
      const { housingName, address } = communities[number % 4]!;
      const [facilityName, model] = kinds[number % 3]!;
      const device = `VB2026${String(number + 1).padStart(4, '0')}`;
      insert('devices', {
        id: device,
        facilityName,
        model,
        area: '滨江街道',
        img: '/images/stations/device.png',
        address: `${address}${housingName}`,
        conditionCode: number % 4 === 1 ? '0' : '1',
      });
      if (number % 2)
        insert('repairs', {
          device,
          repairman: '陈师傅',
          remark: reasons[number % 3]!,
          time: daysAgo(9 + number),
        });
    }
    // The demo recycler also works as a cleaner.
    const cleaner = accountByPhone(demo.recycler)!.id;
    // Three cleanings on each of the last days.
    for (let round = 0; round < 9; round++)
      insert('cleanings', {
        account: cleaner,
        address: `${communities[round % 3]!.housingName}${(round % 2) + 1}号投放点`,
        time: daysAgo(Math.floor(round / 3) + 0.1 * (round % 3)),
      });
  },
);

/** The fields by which the list of devices can be filtered; an empty one is ignored. */
const filter = {
  id: text(40),
  facilityName: text(),
  address: text(),
  area: text(),
  model: text(),
  conditionCode: text(1),
};

answer(devices, v.object({ ...filter, ...sizedPaging }), ({ asked: { page, size, ...values } }) => {
  const conditions = Object.entries(values).filter(([, value]) => value);
  // `field` is safe in this SQL: it can only be one of the names in `filter`.
  const where = conditions.map(([field]) => `AND ${field} = ?`).join(' ');
  const list = rows<Device>(
    `SELECT * FROM devices WHERE 1 ${where} ORDER BY conditionCode, id LIMIT ? OFFSET ?`,
    ...conditions.map(([, value]) => value),
    ...limitAndOffset({ page, size }),
  );
  const repairs = 'SELECT time, repairman, remark FROM repairs WHERE device = ? ORDER BY time DESC, id DESC';
  return { list: list.map((device) => ({ ...device, repairs: rows<Repair>(repairs, device.id) })) };
});

// `maybe` makes a missing field an empty text, which is then refused with the field's message.
const repairForm = v.object({
  id: text(40),
  facilityName: maybe(text(50, '请填写完整设备')),
  model: maybe(text(50, '请填写完整设备')),
  address: text(200, '请填写完整设备'),
  remark: text(REASON_LENGTH, '请填写原因'),
});

/**
 * A repairman reports a finished repair, and can correct the device's data: the device works again (`conditionCode`).
 */
answer(reportRepair, repairForm, ({ asked: { id, facilityName, model, address, remark }, user }) => {
  if (!row('SELECT 1 FROM roles WHERE account = ? AND role = ?', user.id, roles.repairman))
    throw new Refusal('只有维修员可以上报维修', 403);
  const { changes } = run(
    `UPDATE devices SET facilityName = ?, model = ?, address = ?, conditionCode = '1' WHERE id = ?`,
    facilityName,
    model,
    address,
    id,
  );
  if (!changes) throw new Refusal('设备不存在', 404);
  insert('repairs', { device: id, repairman: user.name, remark, time: timeChange(new Date()) });
});

/** Records that a cleaner has emptied a bin. */
export const addCleaning = (account: number, address: string) =>
  insert('cleanings', { account, address, time: timeChange(new Date()) });

answer(myCleanings, v.object({ id: unread }), ({ user }) => ({
  list: rows<Cleaning>(
    'SELECT time, address FROM cleanings WHERE account = ? ORDER BY time DESC, id DESC LIMIT 10',
    user.id,
  ),
}));
