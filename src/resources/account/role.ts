import { api } from '@/core/api';
import { JSON_BODY, accepted, request, type Answer } from '@/core/request';
import type { Account } from './account';
import type { Community } from '../community/community';
import { uploadPhoto } from '../base/photo';

/** The roles that have a form of their own, by its key, with their codes on the own server. */
export const roleForms = { loadlord: 4, owner: 2, cleaner: 7, repairman: 6 };
export type RoleForm = keyof typeof roleForms;

/** The parts of town that cleaners and repairmen can look after. */
export const areas = ['滨江街道', '江南街道', '银杏街道', '学府街道', '春晓街道'];

export interface Applicant {
  userName: string;
  /** The ID-card number. */
  identity: string;
  phone: string;
  /** The SMS code. */
  code: string;
  /** The role's code. */
  status: number;
}

/** Where somebody lives. Unit and room come as two halves, either of which can be empty: "3-1", "3-", "-". */
export interface Home extends Partial<Pick<Community, 'address'>> {
  longitude: number | null;
  latitude: number | null;
  housingName: string | null;
  element: string;
  room: string;
}

export interface Profile {
  id: number;
  name: string;
  phone: string | null;
  headerimg: string | null;
  userpower: number;
  /** The ID-card number, of somebody certified: never shown whole. */
  identity?: string;
  element?: string | null;
  room?: string | null;
}

const post = <T = null>(url: string, data?: object) =>
  request<Answer<T>>({ url, data, header: data && JSON_BODY });

export const certifyResident = (application: Applicant & Home) =>
  post(api.attestation.authenInsert, application);

export const certifyWorker = (application: Applicant & { street: string }) =>
  post(
    application.status === roleForms.cleaner ? api.attestation.cleanAuthen : api.attestation.maintenance,
    application,
  );

/** Acts in another role from now on; `userpower` 0 says that the person doesn't hold it. */
export const askForRole = (status: number) =>
  post<{ userpower: number; id: number }>(api.attestation.switchAuthen, { status });

export const loadProfile = async () => accepted(await post<Profile>(api.attestation.personInfo));

export const rename = (name: string) => post(api.attestation.updatepersonal, { name });

/** Answers the person's record with the new picture. */
export async function uploadAvatar(photo: string) {
  const account = await uploadPhoto<Partial<Account>>(api.login.headUpload, photo);
  // Anything but a person's record must not replace the one of the login.
  if (!account.id) throw '头像上传失败，请稍后重试';
  return account;
}
