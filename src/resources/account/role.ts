import { roles, type Account, type Role } from './account';
import { own, upload } from '../base/call';
import type { Community } from '../community/community';

/** The roles that a certification form can name; members and tenants choose theirs in the owner's form. */
export const roleForms = {
  loadlord: roles.landlord,
  owner: roles.owner,
  cleaner: roles.cleaner,
  repairman: roles.repairman,
} as const;
export type RoleForm = keyof typeof roleForms;

/** What the certification of a role is opened with; members and tenants find theirs chosen. */
export function certificationOf(role: Role) {
  const form = Object.entries(roleForms).find(([, code]) => code === role)?.[0];
  return form ? { identy: form } : { identy: 'owner', single: false, role };
}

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
  /** The community in which they live. */
  housingId?: number;
}

/** Asks to be a resident in one of the roles that have a home. */
export const certifyResident = own<Applicant & Home>('/attestation/insert', { once: true });

type WorkerApplication = Applicant & { street: string };
export const certifyRepairman = own<WorkerApplication>('/attestation/maintenance', { once: true });
export const certifyCleaner = own<WorkerApplication>('/attestation/clean', { once: true });

/** Acts in another role from now on; `userpower` 0 says that the person doesn't hold it. */
export const askForRole = own<{ status: number }, { userpower: number; id: number }>(
  '/attestation/switchover',
);

export const myProfile = own<void, Profile>('/attestation/personal', { sends: 'form' });

export const rename = own<{ name: string }>('/attestation/updatepersonal');

/** Answers the person's record, or as much of it as has to do with the new picture. */
export const uploadAvatar = upload<Partial<Account>>('/wx/upload');
