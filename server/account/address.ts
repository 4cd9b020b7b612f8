import { accountByPhone, demo, onJoin } from '../base/accounts';
import { insert, row, rows, run, table } from '../base/database';
import { own, Refusal, type Call } from '../base/own';
import { communities } from '../town/places';
import { phoneReg } from '@/core/utils';
import type { Address, AddressForm } from '@/resources/account/address';

table(
  `CREATE TABLE addresses (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL, userName TEXT NOT NULL, phone TEXT NOT NULL,
    address TEXT NOT NULL, detailed TEXT NOT NULL, longitude TEXT NOT NULL, latitude TEXT NOT NULL,
    acquiescent TEXT NOT NULL DEFAULT '1'
  );`,
  () => {
    const { id, name } = accountByPhone(demo.resident)!;
    const [home] = communities;
    insert('addresses', {
      ...{ account: id, userName: name, phone: demo.resident, address: home!.housingName },
      detailed: `${home!.address}${home!.housingName}3号楼2单元1102室`,
      ...{ longitude: String(home!.longitude), latitude: String(home!.latitude), acquiescent: '2' },
    });
  },
);

// The book that is joined keeps its default, and there is one at most.
onJoin((from, into) =>
  run(`UPDATE addresses SET account = ?, acquiescent = '1' WHERE account = ?`, into, from),
);

const fields = ['userName', 'phone', 'address', 'detailed', 'longitude', 'latitude'] as const;
const columns = ['id', ...fields, 'acquiescent'].join();

/** An entry of somebody's own book. */
function addressOf(account: number, id: unknown) {
  const sql = `SELECT ${columns} FROM addresses WHERE account = ? AND id = ?`;
  const found = row<Address>(sql, account, Number(id));
  if (!found) throw new Refusal('地址不存在', 404);
  return found;
}

function readForm(body: Call['body']) {
  const text = (typed: unknown) =>
    String(typed ?? '')
      .trim()
      .slice(0, 200);
  const form = Object.fromEntries(fields.map((field) => [field, text(body[field])])) as AddressForm;
  if (!form.userName) throw new Refusal('请输入联系人姓名');
  if (!phoneReg(form.phone)) throw new Refusal('号码错误');
  if (!form.detailed) throw new Refusal('请选择收货地址');
  return form;
}

own('/recycle/address', ({ me }) =>
  rows<Address>(`SELECT ${columns} FROM addresses WHERE account = ? ORDER BY id`, me.id),
);

own('/recycle/addAddress', ({ me, body }) => {
  const form = readForm(body);
  if (!body.id) return void insert('addresses', { account: me.id, ...form });
  const { id, address } = addressOf(me.id, body.id);
  // Without a newly picked place the old one keeps its name.
  form.address ||= address;
  const changes = fields.map((field) => `${field} = ?`).join();
  run(`UPDATE addresses SET ${changes} WHERE id = ?`, ...fields.map((field) => form[field]), id);
});

own('/recycle/tolerant', ({ me, body }) => {
  const { id } = addressOf(me.id, body.id);
  run(`UPDATE addresses SET acquiescent = CASE id WHEN ? THEN '2' ELSE '1' END WHERE account = ?`, id, me.id);
});

own('/recycle/deleteAddress', ({ me, body }) => {
  run('DELETE FROM addresses WHERE id = ?', addressOf(me.id, body.id).id);
});
