import * as v from 'valibot';
import { answerAll } from '../base/answer';
import { insert, table } from '../base/database';
import { text } from '../base/shapes';
import { timeChange } from '@/resources/base/format';
import { MAX_LENGTHS, OPINION_LENGTH, sendEnquiry, sendOpinion } from '@/resources/community/enquiry';

// Enquiries of companies that want to run this service in their city, and users' opinions of the app. Both can be sent
// without a login; only the office reads them.
table(`CREATE TABLE enquiries (
    id INTEGER PRIMARY KEY, firmName TEXT NOT NULL, userName TEXT NOT NULL, phone TEXT NOT NULL, province TEXT NOT NULL,
    city TEXT NOT NULL, at TEXT NOT NULL
  );
  CREATE TABLE opinions (
    id INTEGER PRIMARY KEY, account INTEGER REFERENCES accounts, opinion TEXT NOT NULL, at TEXT NOT NULL
  );`);

const enquiryForm = v.object({
  firmName: text(MAX_LENGTHS.firmName),
  userName: text(MAX_LENGTHS.userName, '请输入姓名'),
  phone: text(MAX_LENGTHS.phone, '请输入联系人电话'),
  province: text(MAX_LENGTHS.province),
  city: text(MAX_LENGTHS.city),
});
answerAll(sendEnquiry, enquiryForm, ({ asked }) => {
  insert('enquiries', { ...asked, at: timeChange(Date.now()) });
});

answerAll(
  sendOpinion,
  v.object({ opinion: text(OPINION_LENGTH, '请输入要反馈的问题') }),
  ({ asked, user }) => {
    insert('opinions', { account: user?.id ?? null, opinion: asked.opinion, at: timeChange(Date.now()) });
  },
);
