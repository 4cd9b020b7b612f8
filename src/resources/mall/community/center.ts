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

/** An application to become a captain, with the place where neighbours will pick up their goods. */
export interface CaptainForm {
  name: string;
  mobile: string;
  /** The official code of the county. */
  district_id: number;
  /** The name of the place: "滨江花园南门" */
  location: string;
  /** The rest of the address, such as the house and the door. */
  detail: string;
  longitude: number;
  latitude: number;
}

/** The user's application, with the office's answer. */
export interface CaptainApplication extends CaptainForm {
  /** 0: pending, 1: accepted, 4: refused. */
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
/** The user as a captain, or their application to become one. */
export const communityIndex = mall<
  void,
  { setting: CommunitySetting; middleman: OwnMiddleman; application?: CaptainApplication | null }
>('community.index', read);

/** The captains, nearest first. */
export const captainList = mall<
  { longitude: number | ''; latitude: number | ''; page: number },
  { list: Middleman[] }
>('community.middleman_list', read);
/**
 * Chooses the captain whose groups the user joins. Despite its name, `is_private` tells whether the server has stored
 * the choice for the user. If not, `said` is the server's reason, and the app only remembers the captain on this phone.
 */
export const chooseCaptain = mall<{ middleman_id: number }, { is_private: boolean; said?: string }>(
  'community.bind',
  { method: 'GET', changes: true, worded: 'said' },
);

export const applyAsCaptain = mall<CaptainForm, string>('community.apply', { once: true, worded: true });
