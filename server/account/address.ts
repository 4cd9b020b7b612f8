import * as v from 'valibot';
import { accountByPhone, demo, onAccountsMerged } from '../base/accountRecords';
import { answer, Refusal } from '../base/answer';
import { insert, row, rows, run, table, update } from '../base/database';
import { id, maybe, number, phoneNumber, text } from '../base/shapes';
import { communities } from '../town/places';
import {
  ADDRESS_ADDED,
  addresses,
  deleteAddress,
  saveAddress,
  setDefaultAddress,
  joinAddress,
  type Address,
} from '@/resources/account/address';

// The address books of all users. `address` is the name of the place chosen on the map, `detailed` the full address
// with the door. `acquiescent` is '2' for the default address, '1' for all others.
table(
  `CREATE TABLE addresses (
    id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER NOT NULL REFERENCES accounts, userName TEXT NOT NULL, phone TEXT NOT NULL,
    address TEXT NOT NULL, detailed TEXT NOT NULL, longitude REAL NOT NULL, latitude REAL NOT NULL,
    acquiescent TEXT NOT NULL DEFAULT '1'
  );`,
  () => {
    const { id, name } = accountByPhone(demo.resident)!;
    const [home] = communities;
    insert('addresses', {
      account: id,
      userName: name,
      phone: demo.resident,
      address: home!.housingName,
      detailed: joinAddress(`${home!.address}${home!.housingName}`, '3号楼2单元1102室'),
      longitude: home!.longitude,
      latitude: home!.latitude,
      acquiescent: '2',
    });
  },
);

// After a merge of two accounts there can only be one default address. So the account that ends loses its own, also if
// the remaining account has none.
onAccountsMerged((from) => run(`UPDATE addresses SET acquiescent = '1' WHERE account = ?`, from));

/** The columns that the app gets. */
const columns = 'id, userName, phone, address, detailed, longitude, latitude, acquiescent';

/** An address by its id, if it belongs to the account. */
function addressOf(account: number, id: number) {
  const found = row<Address>(`SELECT ${columns} FROM addresses WHERE account = ? AND id = ?`, account, id);
  if (!found) throw new Refusal('地址不存在', 404);
  return found;
}

answer(addresses, ({ user }) =>
  rows<Address>(`SELECT ${columns} FROM addresses WHERE account = ? ORDER BY id`, user.id),
);

const addressForm = v.object({
  id: maybe(id()),
  userName: text(50, '请输入联系人姓名'),
  phone: phoneNumber('号码错误'),
  detailed: text(200, '请选择收货地址'),
  address: text(),
  longitude: number(),
  latitude: number(),
});

/**
 * Adds an address, or changes the one with this `id`. The app takes any other answer than `ADDRESS_ADDED` as a refusal.
 */
answer(saveAddress, addressForm, ({ asked: { id, ...fields }, user }) => {
  if (!id) {
    insert('addresses', { account: user.id, ...fields });
    return ADDRESS_ADDED;
  }
  // `address` is empty if the user hasn't chosen another place on the map.
  const { address: oldPlace } = addressOf(user.id, id);
  fields.address ||= oldPlace;
  update('addresses', fields, 'id = ? AND account = ?', id, user.id);
  return ADDRESS_ADDED;
});

const addressId = v.object({ id: id() });

answer(setDefaultAddress, addressId, ({ asked, user }) => {
  const { id } = addressOf(user.id, asked.id);
  run(`UPDATE addresses SET acquiescent = iif(id = ?, '2', '1') WHERE account = ?`, id, user.id);
});

answer(deleteAddress, addressId, ({ asked, user }) => {
  run('DELETE FROM addresses WHERE id = ?', addressOf(user.id, asked.id).id);
});
