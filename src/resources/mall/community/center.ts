import type { Middleman } from './activity';
import { mall } from '../../base/call';
import type { Agent } from '../earning/agent';
import type { CashSetting } from '../earning/cashOut';

/** The mall's texts for captains, and its rules for paying them. */
export interface CommunitySetting extends CashSetting {
  /** The mall's word for a captain. */
  middleman: string;
  recruit_title: string;
  /** Rich text. */
  recruit_content?: string;
  /** Empty if there is no agreement. */
  agreement_title?: string;
  /** Rich text. */
  agreement_content?: string;
}

/** An application to become a captain, with the pickup point: a place on the map, and the door. */
export interface CaptainForm {
  name: string;
  mobile: string;
  /** The official code of the county. */
  district_id: number;
  location: string;
  detail: string;
  longitude: number;
  latitude: number;
}

/** `status` 0 is pending, 1 accepted, 4 refused. */
export interface CaptainApplication extends CaptainForm {
  status: 0 | 1 | 4;
  apply_at: string;
  /** The time of the office's answer, and the reason for a refusal. */
  answer_at: string;
  reason: string;
}

/** The user as a captain, with their earnings. For other users the record is missing, or has the `id` 0. */
export interface OwnMiddleman
  extends Middleman, Partial<Pick<Agent, 'total_bonus' | 'bonus_un' | 'cash_bonus' | 'total_cash'>> {
  /** The id of the store that belongs to their pickup point. */
  store_id?: number;
}

const read = { method: 'GET' } as const;

export const communitySetting = mall<void, CommunitySetting>('community.setting', read);
export const communityIndex = mall<
  void,
  { setting: CommunitySetting; middleman: OwnMiddleman; application?: CaptainApplication | null }
>('community.index', read);

export const captainList = mall<
  { longitude: number | ''; latitude: number | ''; page: number },
  { list: Middleman[] }
>('community.middleman_list', read);
/**
 * Joins a captain's group. `is_private`: the server has stored the choice for the user. If it hasn't, `said` is its
 * message that tells why, and the app only remembers the captain on this phone.
 */
export const chooseCaptain = mall<{ middleman_id: number }, { is_private: boolean; said?: string }>(
  'community.bind',
  { method: 'GET', changes: true, worded: 'said' },
);

export const applyAsCaptain = mall<CaptainForm, string>('community.apply', { once: true, worded: true });
