import type { Middleman } from './activity';
import { mall } from '../../base/call';
import type { Agent } from '../earning/agent';
import type { CashSetting } from '../earning/cashOut';

/** What the mall says of its captains, and how they have their money. */
export interface CommunitySetting extends CashSetting {
  /** The mall's word for a captain. */
  middleman: string;
  recruit_title: string;
  /** Rich text. */
  recruit_content?: string;
  /** Without one there is nothing to agree to. */
  agreement_title?: string;
  /** Rich text. */
  agreement_content?: string;
}

/** Who wants to be a captain, and where neighbours are to pick up: a place on the map, and the door. */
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

/** `status` 0 waits for the office, 1 was accepted, 4 refused. */
export interface CaptainApplication extends CaptainForm {
  status: 0 | 1 | 4;
  apply_at: string;
  /** When the office has answered, and why it has refused. */
  answer_at: string;
  reason: string;
}

/** Somebody as a captain, with what that has brought them; who is none has no record, or one with the `id` 0. */
export interface OwnMiddleman
  extends Middleman, Partial<Pick<Agent, 'total_bonus' | 'bonus_un' | 'cash_bonus' | 'total_cash'>> {
  /** The store that their point is. */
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
/** Chooses the captain in whose group somebody is from now on; where that isn't kept as their own choice, `said` tells why. */
export const chooseCaptain = mall<{ middleman_id: number }, { is_private: boolean; said?: string }>(
  'community.bind',
  { method: 'GET', changes: true, worded: 'said' },
);

export const applyAsCaptain = mall<CaptainForm, string>('community.apply', { once: true, worded: true });
