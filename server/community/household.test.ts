/*
 * Plays through the life of households by sending requests as several users: inviting, applying,
 * joining, moving and leaving. After each step the tests check who may see or change what, often
 * by reading the notices that the step has caused. All tests share one database, so the changes of
 * one are still there in the next, and the order of the tests matters. The last tests cover the
 * search for people, the agreement of the point totals, and the cleaning of names.
 */
import { beforeAll, expect, test } from 'vitest';
import { joinHousehold } from './household';
import './neighbourSeeds';
import '../recycling/points';
import { assignRole } from '../account/role';
import { demo } from '../base/accountRecords';
import { openDatabase, row } from '../base/database';
import { addDrop } from '../recycling/drop';
import { communities } from '../town/places';
import { person } from '../../tests/person';
import { roles } from '@/resources/account/account';
import { MAX_FAILED_SEARCHES, USER_NOT_FOUND } from '@/resources/community/household';

beforeAll(openDatabase);

/**
 * Phone numbers of seeded users: the first was admitted to the home of `demo.resident`, the second
 * rents the first house of `demo.owner`.
 */
const [MOTHER, OTHER_TENANT] = ['13800000006', '13800000007'];
const names = (household: { usersystemBeans: { name: string }[] }) =>
  household.usersystemBeans.map(({ name }) => name);

test('a household is changed only by its host, and its tenants and drops are hidden from strangers', async () => {
  const [mother, landlord, stranger] = [MOTHER, demo.owner, demo.recycler].map(person);
  // The server ignores this `userId` and answers the rooms of the user who is logged in.
  const [home] = (await mother!.ask('/room?userId=0')).content;
  const [house] = await landlord!.ask('/attestation/building', {});
  const room = `/room?userId=${home.userId}&id=${home.id}&element=1&room=2`;
  expect(await stranger!.ask('/rubbisnum/foulnumber', { userId: mother!.id })).toBe(
    '只能查看同住家人的投放记录',
  );
  // `houseOf` looks only through the asker's own houses, so a house of somebody else is refused
  // like one that doesn't exist.
  expect(await stranger!.ask('/attestation/lessee', { id: house.id, element: '', room: '' })).toBe(
    '房屋不存在',
  );
  expect(await stranger!.ask(room, {}, 'PUT')).toBe('只有业主或房东可以修改房屋');
  // Belonging to the household isn't enough: the mother is a member, but `changeRoom` also
  // compares the user with the host.
  expect(await mother!.ask(room, {}, 'PUT')).toBe('只有业主或房东可以修改房屋');
  expect(await stranger!.ask('/room', { id: home.id }, 'DELETE')).toBe('您不在这个家庭中');
  expect(await person(demo.resident).ask('/room', { id: home.id }, 'DELETE')).toMatch('不能解绑自己的房屋');
  // None of the refused requests has changed the room or removed the mother from it.
  expect(await mother!.ask('/room?userId=0')).toMatchObject({ content: [home] });
});

test('an invitation is answered only once, and only by the invited user', async () => {
  const [owner, guest, stranger] = [demo.resident, demo.tenant, demo.recycler].map(person);
  // `joinsAs: 5` comes from a phone that still shows the landlord's pages: an owner can't invite tenants.
  const asTenant = { id: guest!.id, code: 1, joinsAs: 5, roomId: 1 };
  expect(await owner!.ask('/attestation/binding', asTenant)).toBe('您现在是业主，不能邀请租户');
  await owner!.ask('/attestation/binding', { id: guest!.id, code: 1, joinsAs: 3 });
  // The first invitation is still unanswered, so `hasPendingRequest` stops a second one.
  expect(await owner!.ask('/attestation/binding', { id: guest!.id, code: 1, joinsAs: 3 })).toMatch(
    '请等待对方答复',
  );
  const [notice] = (await guest!.ask('/notice/inform', {})).list;
  const answer = { id: notice.id, oppositeId: owner!.id, isRefuse: '0' };
  expect(await stranger!.ask('/attestation/isrefuse', answer)).toBe('申请不存在');

  // Even positions send "0" and accept, odd ones send "1" and refuse. Exactly one of the twenty
  // may take effect. The list of members below also needs the winner to be an acceptance, such as
  // the first request.
  const answers = await Promise.all(
    Array.from({ length: 20 }, (_, at) =>
      guest!.ask('/attestation/isrefuse', { ...answer, isRefuse: String(at % 2) }),
    ),
  );
  expect(answers.filter((said) => said === '该申请已处理')).toHaveLength(19);
  // The host comes first and the others follow by their time of joining, so the new member is
  // last.
  expect(names(await owner!.ask('/attestation/member', {}))).toEqual(['林晓梅', '赵明辉', '周桂兰', '刘洋']);
  // A user who was admitted can take on that role.
  for (const status of [roles.member, roles.tenant])
    expect(await guest!.ask('/attestation/switchover', { status })).toMatchObject({ userpower: status });

  // The rented house stays. A user who has left can be invited again.
  const rooms = (await guest!.ask('/room?userId=0')).content;
  expect(rooms).toHaveLength(2);
  // Rooms are listed with the latest first, so `rooms[0]` is the home just joined and not the
  // rented house.
  await guest!.ask('/room', { id: rooms[0].id }, 'DELETE');
  expect(names(await owner!.ask('/attestation/member', {}))).toEqual(['林晓梅', '赵明辉', '周桂兰']);
  expect((await owner!.ask('/notice/inform', {})).list[0].content).toMatch('刘洋已解除绑定');
});

test('joining a home withdraws the applications to others, and an owner can correct the room', async () => {
  const [guest, one] = [person('13700000001'), person('13700000002')];
  const other = person(demo.resident);
  const papers = { name: '小明', idNumber: '110101199003070021', phone: '' };
  // Certifies `one` as the owner of a room in the first community; the unit is 9 unless another is
  // given.
  const certify = (room: string, element = '9') =>
    assignRole(one, roles.owner, papers, { housingId: communities[0]!.id, element, number: room });
  assignRole(guest, roles.member, papers);
  certify('901');
  // With `code` 0 the guest applies to both owners, so two requests are open at the same time.
  for (const { id } of [one, other]) await guest.ask('/attestation/binding', { id, code: 0, joinsAs: 3 });
  // Accepts the request in the first notice of `who`. Call it while that request is still at the
  // top of the list.
  const agree = async (who: typeof one, opposite: typeof one) => {
    const [notice] = (await who.ask('/notice/inform', {})).list;
    return who.ask('/attestation/isrefuse', { id: notice.id, oppositeId: opposite.id, isRefuse: '0' });
  };
  await agree(one, guest);
  // Joining the first home has withdrawn this application through `withdrawRequests`, so the
  // second owner can no longer accept it.
  expect(await agree(other, guest)).toMatch('对方已加入别的住处');
  expect((await other.ask('/notice/inform', {})).list[0].content).toMatch('申请已失效');

  // For an owner, another room in the same community is a correction: room 901 becomes 902 in the
  // same row, so the guest stays in the household.
  certify('902');
  // Without a unit and a room the old ones stay.
  certify('', '');
  expect(await one.ask('/attestation/personal', {})).toMatchObject({ element: '9', room: '902' });
  const home = await guest.ask('/attestation/member', {});
  expect(home).toMatchObject({ element: '9', room: '902' });
  expect(home.usersystemBeans).toHaveLength(2);

  // Accepting an invitation ends the membership in the old home.
  await other.ask('/attestation/binding', { id: guest.id, code: 1, joinsAs: 3 });
  // Fits two notices: the invitation, which has the guest's new role between the two homes, and
  // the later confirmation, where `.*` matches nothing.
  const leaves = /滨江花园3-2单元1102室.*，不再属于滨江花园9单元902室。/;
  const latest = async () => (await guest.ask('/notice/inform', {})).list[0].content;
  expect(await latest()).toMatch(leaves);
  await agree(guest, other);
  // The confirmation can still name the old home because its text is made before `joinHousehold`
  // deletes that membership.
  expect(await latest()).toMatch(leaves);
  const moved = await guest.ask('/attestation/member', {});
  expect(moved.room).toBe('1102');
  // Leaves the home of `demo.resident` again, so that later tests find the guest in no home as a
  // member.
  await guest.ask('/room', { id: moved.rid }, 'DELETE');
});

test('after one invitation was accepted, the others warn that accepting them ends that membership', async () => {
  const [guest, one, other] = [person('13700000007'), person('13700000008'), person(demo.resident)];
  const last = person('13700000010');
  const papers = { name: '小明', idNumber: '110101199003070021', phone: '' };
  // As an owner the guest can also receive an application. Joining another home as a member
  // doesn't end this ownership, since only a home in the same role is left.
  assignRole(guest, roles.owner, papers, { housingId: communities[0]!.id, element: '8', number: '801' });
  assignRole(one, roles.owner, papers, { housingId: communities[0]!.id, element: '9', number: '909' });
  assignRole(last, roles.owner, papers, { housingId: communities[0]!.id, element: '7', number: '707' });
  for (const host of [one, other, last])
    await host.ask('/attestation/binding', { id: guest.id, code: 1, joinsAs: 3 });
  // An application to the guest gets no warning: admitting a member ends nothing for the host.
  const asks = person('13700000009');
  assignRole(asks, roles.member, papers);
  await asks.ask('/attestation/binding', { id: guest.id, code: 0, joinsAs: 3 });
  // The last four messages in the order of sending: the invitations of `one`, `other` and `last`,
  // then the application.
  const [first, second, third, request] = guest.heard().slice(-4);
  // Notices come in the opposite order, the latest first: the application, then the invitations of
  // `last`, `other` (`later`) and `one` (`notice`).
  const [, , later, notice] = (await guest.ask('/notice/inform', {})).list;
  const accept = ({ id }: { id: number }, host: typeof one) =>
    guest.ask('/attestation/isrefuse', { id, oppositeId: host.id, isRefuse: '0' });
  const warning = (home: string) => `<p>您后来加入了滨江花园${home}，同意后就不再属于那里。</p>`;
  await accept(notice, one);
  // The accepted invitation and the application keep their texts; only the two open invitations
  // get the warning.
  const now = [first, second + warning('9单元909室'), third + warning('9单元909室'), request];
  expect(guest.heard()).toEqual(expect.arrayContaining(now));
  // The second home has replaced the first, so the warning names the second one.
  await accept(later, other);
  // The text is the original with a single warning, so the new warning has replaced the old one
  // instead of following it.
  expect(guest.heard()).toContain(third + warning('3-2单元1102室'));
});

test("people in an owner's old home no longer see the drops and points of the owner who has moved", async () => {
  const [owner, other] = [person('13700000005'), person('13700000006')];
  const papers = { name: '小明', idNumber: '110101199003070021', phone: '' };
  // `at` picks the community. A different community opens another home, whereas a new room in the
  // same one would only correct the address.
  const moveTo = (at: number) =>
    assignRole(owner, roles.owner, papers, { housingId: communities[at]!.id, element: '1', number: '101' });
  moveTo(0);
  // Joins directly, without a request and its answer, because only the resulting membership
  // matters here.
  joinHousehold(other.id, (await owner.ask('/room?userId=0')).content[0].id, roles.member);
  addDrop(owner.id, 0, 2);
  const drops = (who: typeof owner, whose: typeof owner) =>
    who.ask('/rubbisnum/foulnumber', { userId: whose.id });
  const family = async () =>
    (await other.ask(`/api/integral/integralRecode/family?userId=${other.id}`)).content;
  // One drop was added, so both the list of drops and the family's record must have exactly one
  // entry.
  const expectShared = async () => {
    expect(await drops(other, owner)).toHaveLength(1);
    expect(await family()).toHaveLength(1);
  };
  await expectShared();

  // The owner's row in the first household remains. `currentHomesOf` counts only the latest owned
  // home, which hides the drops in both directions.
  moveTo(1);
  for (const [who, whose] of [
    [other, owner],
    [owner, other],
  ] as const)
    expect(await drops(who, whose)).toBe('只能查看同住家人的投放记录');
  expect(await family()).toEqual([]);
  // After moving back, the owner belongs to the family again.
  moveTo(0);
  // Moving back finds the old room and renews its date, which makes it the latest owned home
  // again.
  await expectShared();
});

test('correcting the number of one house leaves another house with the same number alone', async () => {
  const landlord = person(demo.owner);
  const houses = async () => landlord.ask('/attestation/building', {});
  const tenantsOf = async ({ id }: { id: number }) =>
    names(await landlord.ask('/attestation/lessee', { id, element: '', room: '' }));
  const [one, other] = await houses();
  // The test needs two houses with equal unit and room number; otherwise a change that looks for
  // the number instead of the id would go unnoticed.
  expect([one.element, one.room]).toEqual([other.element, other.room]);
  const [before, kept] = [await tenantsOf(one), await tenantsOf(other)];
  expect([before, kept]).toEqual([['高雅琴'], ['刘洋']]);

  await landlord.ask(`/room?userId=${landlord.id}&id=${one.id}&element=7&room=502`, {}, 'PUT');
  // Only the first house gets the new numbers; its other fields, the second house and the order
  // stay the same.
  expect(await houses()).toEqual([{ ...one, element: '7', room: '502' }, other]);
  expect([await tenantsOf(one), await tenantsOf(other)]).toEqual([before, kept]);
});

test("a landlord sees the number of a tenant's wrong drops, but no single drops", async () => {
  const [landlord, tenant] = [person(demo.owner), person(OTHER_TENANT)];
  // Negative points mark a drop into a wrong bin, which is what `foulNum` counts.
  addDrop(tenant.id, 0, -2);
  const house = (await landlord.ask('/attestation/building', {}))[0];
  const asked = { id: house.id, housingId: house.housingId, userId: tenant.id };
  expect((await landlord.ask('/rubbisnum/roomnum', asked)).foulNum).toBeGreaterThan(0);
  // `hasInHousehold` leaves out the houses that the asker lets, so sharing a house with a tenant
  // doesn't open the tenant's list of drops.
  expect(await landlord.ask('/rubbisnum/foulnumber', { userId: tenant.id })).toBe(
    '只能查看同住家人的投放记录',
  );
  const family = await landlord.ask(`/api/integral/integralRecode/family?userId=${landlord.id}`);
  expect(family.content).toEqual([]);
  // A tenant may see the drops of the whole household.
  expect(await tenant.ask('/rubbisnum/foulnumber', { userId: landlord.id })).toEqual([]);
});

test('the search for a neighbour is blocked after too many unknown phone numbers', async () => {
  const [curious, other] = [person('13700000003'), person('13700000004')];
  const look = ({ ask }: typeof curious, phone: string) => ask('/attestation/aesphone', { phone });
  // Uses up the allowed number of failures with a new number each time, beginning with
  // 13600001000.
  for (let tried = 0; tried < MAX_FAILED_SEARCHES; tried++)
    expect(await look(curious, `1360000${1000 + tried}`)).toBe(USER_NOT_FOUND);
  // The limit is checked before the search, so even a number that exists is refused now.
  expect(await look(curious, MOTHER)).toMatch('查找次数过多');
  // Failures are counted for each user separately, so another user can still search.
  expect(await look(other, MOTHER)).toMatchObject({ name: '周桂兰' });
});

test('a drop counts in the record, the totals and the ranking alike', async () => {
  const [mother, tenant] = [person(MOTHER), person(OTHER_TENANT)];
  // Collects the same points from separate answers: the totals, the sum of the single records, and
  // the ranking, together with the length of the list of drops.
  const figures = async () => {
    const { userPoint, familyPoint } = (await mother.ask('/rubbisnum/getPoint', { id: mother.id })).list[0];
    const record = (await mother.ask(`/api/integral/integralRecode?userId=${mother.id}`)).content;
    const ranking = await mother.ask('/screen/getTop?housingId=1&page=1&size=50');
    return {
      userPoint,
      familyPoint,
      recorded: record.reduce((sum: number, { num }: { num: number }) => sum + num, 0),
      ranked: ranking.find(({ name }: { name: string }) => name === '周桂兰').num,
      drops: (await mother.ask('/rubbisnum/number', {})).length,
    };
  };
  const before = await figures();
  // The three sources must agree before the drop too, or equal growth would prove little.
  expect([before.recorded, before.ranked]).toEqual([before.userPoint, before.userPoint]);
  addDrop(mother.id, 0, 2);
  // A drop worth 2 points raises each point figure by 2, but the number of drops by 1.
  expect(await figures()).toEqual({
    userPoint: before.userPoint + 2,
    familyPoint: before.familyPoint + 2,
    recorded: before.userPoint + 2,
    ranked: before.userPoint + 2,
    drops: before.drops + 1,
  });
  // Only residents of the same community are ranked.
  expect(await tenant.ask('/rubbisnum/rankingNumber', {})).toBe(1);
});

test('a name can be seen, and leaves the words behind it as they are', async () => {
  const { id, ask } = person(demo.recycler);
  // A zero-width space can't be seen, so a name made only of it counts as empty.
  expect(await ask('/attestation/updatepersonal', { name: '\u200b' })).toBe('昵称为1至20个字');
  // U+202E makes the text after it run from right to left. It is removed, and the visible name is
  // kept.
  await ask('/attestation/updatepersonal', { name: '王芳\u202e' });
  // Reads the table itself, to show that the character isn't stored.
  expect(row('SELECT name FROM accounts WHERE id = ?', id)).toEqual({ name: '王芳' });
});
