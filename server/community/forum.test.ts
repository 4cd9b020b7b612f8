/*
 * Sends forum requests as two demo users and compares the counts of one article and its newest
 * comment before and after.
 */
import { beforeAll, expect, test } from 'vitest';
import './forum';
import { demo } from '../base/accountRecords';
import { openDatabase } from '../base/database';
import { person } from '../../tests/person';

beforeAll(openDatabase);

test("a user's likes and views count once, and only own comments can be deleted", async () => {
  const [writer, other] = [demo.resident, demo.tenant].map(person);
  const article = async () => (await other!.ask('/forum/getArticle', { id: 1 })).list[0];
  const comments = async () => (await other!.ask('/forum/getComment', { postId: 1 })).list;
  // This reading already records the view of `other`, so the later readings must leave `activeNum`
  // unchanged.
  const before = await article();

  await writer!.ask('/forum/addComment', { postId: 1, content: '周六<b>见</b>' });
  const [said] = await comments();
  expect(said).toMatchObject({ content: '周六<b>见</b>', userId: writer!.id, praiseNum: 0, isPraise: false });
  expect(await writer!.ask('/forum/addComment', { postId: 1, content: '  ' })).toBe('请输入评论内容');

  // Twenty requests at once must leave one like: the primary key of `post_likes` ignores the
  // repeats.
  const likes = (path: string) =>
    Promise.all(Array.from({ length: 20 }, () => other!.ask(path, { parentId: said.id })));
  await likes('/forum/addPraise');
  expect((await comments())[0]).toMatchObject({ praiseNum: 1, isPraise: true });
  expect(await article()).toMatchObject({ replyNum: before.replyNum + 1, activeNum: before.activeNum });

  expect(await other!.ask('/forum/delComment', { id: said.id })).toBe('只能删除自己的评论');
  // Post 1 is an article, not a comment, so its deletion is refused with the same message.
  expect(await writer!.ask('/forum/delComment', { id: 1 })).toBe('只能删除自己的评论');
  await writer!.ask('/forum/delComment', { id: said.id });
  expect(await article()).toMatchObject({ replyNum: before.replyNum });
});
