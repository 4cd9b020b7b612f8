import * as v from 'valibot';
import { answerAll } from '../base/answer';
import { insert, table } from '../base/database';
import { text } from '../base/shapes';
import { timeChange } from '@/resources/base/format';
import { most, OPINION_LENGTH, sendEnquiry, sendOpinion } from '@/resources/community/enquiry';

// The office reads both; they can be sent without a login.
table(`CREATE TABLE enquiries (
    id INTEGER PRIMARY KEY, firmName TEXT NOT NULL, userName TEXT NOT NULL, phone TEXT NOT NULL, province TEXT NOT NULL,
    city TEXT NOT NULL, at TEXT NOT NULL
  );
  CREATE TABLE opinions (
    id INTEGER PRIMARY KEY, account INTEGER REFERENCES accounts, opinion TEXT NOT NULL, at TEXT NOT NULL
  );`);

const enquiry = v.object({
  firmName: text(most.firmName),
  userName: text(most.userName, '请输入姓名'),
  phone: text(most.phone, '请输入联系人电话'),
  province: text(most.province),
  city: text(most.city),
});
answerAll(sendEnquiry, enquiry, ({ asked }) => {
  insert('enquiries', { ...asked, at: timeChange(Date.now()) });
});

answerAll(
  sendOpinion,
  v.object({ opinion: text(OPINION_LENGTH, '请输入要反馈的问题') }),
  ({ asked, user }) => {
    insert('opinions', { account: user?.id ?? null, opinion: asked.opinion, at: timeChange(Date.now()) });
  },
);
