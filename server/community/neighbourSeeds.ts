import { joinHousehold, openHousehold } from './household';
import { assignRole } from '../account/role';
import { accountByPhone, demo } from '../base/accountRecords';
import { insert, row, table } from '../base/database';
import { seedDrops } from '../recycling/drop';
import { communities } from '../town/places';
import { demoPassword } from '../base/password';
import { roles, type Role } from '@/resources/account/account';
import { partsOfTown } from '@/resources/base/operator';

/** The ids of the communities of the demo resident, next to it, and of a third one. */
const [here, next, there] = communities.map(({ id }) => id) as [number, number, number];

/**
 * Makes up households for the demo accounts, and neighbours around them. Each gets points by `seedDrops`: the number of
 * drops at smart bins, and other changes with their reasons.
 */
table('', () => {
  // The avatars alternate between women and men.
  const person = (name: string, avatar: number, phone?: string) =>
    insert('accounts', {
      name,
      headerimg: `/images/avatars/${(avatar % 8) + 1}.png`,
      ...(phone && { phone, password: demoPassword() }),
    });
  const roomOf = (account: number, housingId = here) =>
    row<{ id: number }>(
      `SELECT id FROM rooms JOIN households ON room = id WHERE account = ? AND housingId = ?`,
      account,
      housingId,
    )!.id;
  const certify = (phone: string, role: Role, where?: Parameters<typeof assignRole>[3]) => {
    const account = accountByPhone(phone)!;
    assignRole(account, role, { name: account.name, phone, idNumber: '110101198605120038' }, where);
    return account.id;
  };

  const home = { housingId: here, element: '3-2', number: '1102' };
  const familyRoom = roomOf(accountByPhone(demo.resident)!.id);
  joinHousehold(certify(demo.member, roles.member, home), familyRoom, roles.member);
  const mother = person('周桂兰', 2, '13800000006');
  joinHousehold(certify('13800000006', roles.member, home), familyRoom, roles.member);
  seedDrops(accountByPhone(demo.member)!.id, 21, [['家庭成员认证奖励', 200]]);
  seedDrops(mother, 33, [['社区课堂签到', 260]]);

  const street = partsOfTown[0]!;
  certify(demo.recycler, roles.repairman, { street });
  certify(demo.recycler, roles.cleaner, { street });

  // Two houses with the same unit and room number, in different communities.
  const landlord = certify(demo.owner, roles.landlord);
  for (const housingId of [there, here])
    openHousehold(landlord, roles.landlord, { housingId, element: '5-1', number: '301' });
  const rented = { housingId: here, element: '5-1', number: '301' };
  joinHousehold(certify(demo.tenant, roles.tenant, rented), roomOf(landlord), roles.tenant);
  seedDrops(accountByPhone(demo.tenant)!.id, 17, [['租户认证奖励', 100]]);
  const otherTenant = person('高雅琴', 4, '13800000007');
  certify('13800000007', roles.tenant, { ...rented, housingId: there });
  joinHousehold(otherTenant, roomOf(landlord, there), roles.tenant);
  seedDrops(otherTenant, 9, []);

  // Neighbours for the ranking of points: eleven have more than the demo resident.
  const names =
    '赵秀兰 孙志强 周小满 郑海涛 吴桂芳 蒋文博 冯丽华 韩冬 沈玉梅 朱建军 杨雪 许志远 秦岚 吕明 何春燕 张卫国 施敏';
  /** Adds a neighbour for each name; the first one gets the most points, `best` of them as a reward. */
  const addNeighbours = (housingId: number, names: string, best: number) =>
    names.split(' ').forEach((name, index) => {
      const neighbour = person(name, index);
      const door = { element: `${index + 1}-1`, number: `${(index % 9) + 2}01` };
      openHousehold(neighbour, roles.owner, { housingId, ...door });
      seedDrops(neighbour, 46 - 2 * index, [['社区活动奖励', best - 180 * index]]);
    });
  addNeighbours(here, names, 5160);
  addNeighbours(next, '许静怡 吴国强 苏晴 高峰 宋雅文 陈建国 罗敏 马小乐 丁一 何福生', 4300);
});
