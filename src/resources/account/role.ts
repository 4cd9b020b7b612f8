import { roles, type Account, type Role } from './account';
import { own, upload } from '../base/call';
import type { Community } from '../community/community';

/**
 * The certification forms, and the role that each one asks for. Members and tenants use the owner's form, and choose
 * there.
 */
export const roleForms = {
  /** "landlord" (房东), misspelt in the addresses that open the form. */
  loadlord: roles.landlord,
  owner: roles.owner,
  cleaner: roles.cleaner,
  repairman: roles.repairman,
} as const;
export type RoleForm = keyof typeof roleForms;

/**
 * The parameters that open the certification page for a role. Members and tenants open the owner's form, with their
 * role chosen already. `single` false lets them choose another one there; without it the role of the form is fixed.
 */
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
  /** The code of the role that the user asks for, one of `roles`. */
  status: number;
}

/** A resident's home. */
export interface Home extends Partial<Pick<Community, 'address'>> {
  longitude: number | null;
  latitude: number | null;
  /** The community's name. */
  housingName: string | null;
  /**
   * The unit: building and staircase. The room: floor, and number on that floor. Each of these parts can be empty: "3-1",
   * "3-", "-".
   */
  element: string;
  room: string;
}

export interface Profile {
  id: number;
  name: string;
  phone: string | null;
  headerimg: string | null;
  /** The user's current role, one of `roles`. */
  userpower: number;
  /** The ID-card number of a certified user; it is masked wherever it is shown. */
  identity?: string;
  /** The unit and the room of the user's home. */
  element?: string | null;
  room?: string | null;
  /** The id of the user's community. */
  housingId?: number;
}

/** Applies to be certified as a resident. */
export const certifyResident = own<Applicant & Home>('/attestation/insert', { once: true });

/** Workers apply for a part of the town (`street`), one of `partsOfTown`. */
type WorkerApplication = Applicant & { street: string };
export const certifyRepairman = own<WorkerApplication>('/attestation/maintenance', { once: true });
export const certifyCleaner = own<WorkerApplication>('/attestation/clean', { once: true });

/** Switches the user to the role `status`. If they don't hold that role, `userpower` in the answer is 0. */
export const switchToRole = own<{ status: number }, { userpower: number; id: number }>(
  '/attestation/switchover',
);

export const myProfile = own<void, Profile>('/attestation/personal', { sends: 'form' });

export const rename = own<{ name: string }>('/attestation/updatepersonal');

/** Answers the user's account, with the new picture in `headerimg`; some servers leave out the other fields. */
export const uploadAvatar = upload<Partial<Account>>('/wx/upload');
