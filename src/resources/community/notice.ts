import { api } from '@/core/api';
import { JSON_BODY, request, type Answer } from '@/core/request';

/** Something that the office tells the residents. */
export interface Notice {
  id: number;
  headline: string;
  /** Rich text. */
  content: string;
  time: string;
  /** 1 as long as it is unread. */
  haveRead: 0 | 1;
}

export const systemNotices = async (page: number, { quiet = false } = {}) => {
  const { data } = await request<Answer<{ list: Notice[]; lastPage: number }>>({
    ...{ url: api.notice.systemList, data: { page, size: 10 }, quiet },
  });
  return data;
};

/** What to know before handing in recyclables: a title and one long picture. */
export const recyclingNotice = async () => {
  const { data } = await request<Answer<{ value: string; img: string }>>({
    ...{ url: api.recycle.recycleInfo, header: JSON_BODY },
  });
  return data;
};
