import '../account/outsideLogin';
import { joinHousehold, openHousehold } from './household';
import { assignRole } from '../account/role';
import { accountByPhone, demo } from '../base/accountRecords';
import { insert, row, table } from '../base/database';
import { seedDrops } from '../recycling/drop';
import { communities } from '../town/places';
import { demoPasswordHash } from '../base/password';
import { roles, type Role } from '@/resources/account/account';
import { partsOfTown } from '@/resources/base/operator';

/**
 * Condition in SQL for the accounts of simulated neighbours: they have a picture, and no way to log in. Users who log in
 * by WeChat or Alipay may have no phone number, either.
 */
export const IS_NEIGHBOUR_SQL =
  'phone IS NULL AND headerimg IS NOT NULL AND id NOT IN (SELECT account FROM outside_accounts)';

/** The ids of three communities: that of the demo resident, and two others. */
const [homeCommunity, secondCommunity, thirdCommunity] = communities.map(({ id }) => id) as [
  number,
  number,
  number,
];

/**
 * Makes up households for the demo accounts, and neighbours around them. `seedDrops` gives them points: for a number of
 * drops at smart bins, and for other reasons.
 */
table('', () => {
  /**
   * Adds a user, who can log in if there is a phone number. An even `avatar` is a picture of a woman, an odd one of a
   * man.
   */
  const addPerson = (name: string, avatar: number, phone?: string) =>
    insert('accounts', {
      name,
      headerimg: `/images/avatars/${(avatar % 8) + 1}.png`,
      ...(phone && { phone, password: demoPasswordHash() }),
    });
  /** The id of the user's room in a community. */
  const roomOf = (account: number, housingId = homeCommunity) =>
    row<{ id: number }>(
      `SELECT id FROM rooms JOIN households ON room = id WHERE account = ? AND housingId = ?`,
      account,
      housingId,
    )!.id;
  /**
   * Certifies the user with this phone number for a role, which also becomes the active one. Answers the user's id.
   * Other calls add landlords, tenants and family members to their households.
   */
  const certify = (phone: string, role: Role, place?: Parameters<typeof assignRole>[3]) => {
    const account = accountByPhone(phone)!;
    assignRole(account, role, { name: account.name, phone, idNumber: '110101198605120038' }, place);
    return account.id;
  };

  const home = { housingId: homeCommunity, element: '3-2', number: '1102' };
  const familyRoom = roomOf(accountByPhone(demo.resident)!.id);
  joinHousehold(certify(demo.member, roles.member, home), familyRoom, roles.member);
  const motherPhone = '13800000006';
  const mother = addPerson('周桂兰', 2, motherPhone);
  joinHousehold(certify(motherPhone, roles.member, home), familyRoom, roles.member);
  seedDrops(accountByPhone(demo.member)!.id, 21, [['家庭成员认证奖励', 200]]);
  seedDrops(mother, 33, [['社区课堂签到', 260]]);

  const street = partsOfTown[0]!;
  // The demo recycler also repairs devices and cleans bins.
  certify(demo.recycler, roles.repairman, { street });
  certify(demo.recycler, roles.cleaner, { street });

  // Two houses with the same unit and room number, in different communities.
  const landlord = certify(demo.owner, roles.landlord);
  for (const housingId of [thirdCommunity, homeCommunity])
    openHousehold(landlord, roles.landlord, { housingId, element: '5-1', number: '301' });
  const rentedHouse = { housingId: homeCommunity, element: '5-1', number: '301' };
  joinHousehold(certify(demo.tenant, roles.tenant, rentedHouse), roomOf(landlord), roles.tenant);
  seedDrops(accountByPhone(demo.tenant)!.id, 17, [['租户认证奖励', 100]]);
  const otherTenantPhone = '13800000007';
  const otherTenant = addPerson('高雅琴', 4, otherTenantPhone);
  certify(otherTenantPhone, roles.tenant, { ...rentedHouse, housingId: thirdCommunity });
  joinHousehold(otherTenant, roomOf(landlord, thirdCommunity), roles.tenant);
  seedDrops(otherTenant, 9, []);

  // Neighbours for the ranking of points: eleven have more than the demo resident.
  const names =
    '赵秀兰 孙志强 周小满 郑海涛 吴桂芳 蒋文博 冯丽华 韩冬 沈玉梅 朱建军 杨雪 许志远 秦岚 吕明 何春燕 张卫国 施敏';
  /**
   * Adds a neighbour for each name; the names of women and men alternate, like their pictures. The first neighbour gets
   * the highest reward, `topReward` points, the others ever fewer.
   */
  const addNeighbours = (housingId: number, names: string, topReward: number) =>
    names.split(' ').forEach((name, index) => {
      const neighbour = addPerson(name, index);
      const unitAndRoom = { element: `${index + 1}-1`, number: `${(index % 9) + 2}01` };
      openHousehold(neighbour, roles.owner, { housingId, ...unitAndRoom });
      seedDrops(neighbour, 46 - 2 * index, [['社区活动奖励', topReward - 180 * index]]);
    });
  addNeighbours(homeCommunity, names, 5160);
  addNeighbours(secondCommunity, '许静怡 吴国强 苏晴 高峰 宋雅文 陈建国 罗敏 马小乐 丁一 何福生', 4300);
});
