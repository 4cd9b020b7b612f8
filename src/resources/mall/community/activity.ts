/** A captain: a resident at whose place the neighbours pick up the goods of their group buy. */
export interface Middleman {
  /** 0: the user isn't a captain, or there is no captain to order from (`NO_CAPTAIN`). */
  id: number;
  /** The captain's user id, which calls and links send as `middleman_id`. */
  user_id: number;
  name: string;
  mobile: string;
  avatar: string;
  /** The address of the pickup point. */
  province: string;
  city: string;
  district: string;
  detail: string;
  /** The everyday name of the pickup point: "滨江花园南门" */
  location: string;
  /** The distance from the user in metres; missing if the user's position is unknown. */
  distance?: number;
  /** 0: the user can't choose another captain. A shared link has opened this one's group, or there are no captains. */
  is_allow_change: 0 | 1;
  /** The time of the application to become a captain. */
  apply_at: string;
}

/** Shown in place of a captain if there is none. */
export const NO_CAPTAIN: Middleman = {
  id: 0,
  user_id: 0,
  name: '',
  mobile: '',
  avatar: '',
  province: '',
  city: '',
  district: '',
  detail: '',
  location: '附近还没有团长',
  is_allow_change: 0,
  apply_at: '',
};

/** 0: not started, 1: running, 2: over, 3: taken down by the mall. */
export type ActivityStatus = 0 | 1 | 2 | 3;

/** A group buy of the neighbours around one captain. All counts are those of this captain's group. */
export interface CommunityActivity {
  id: number;
  title: string;
  activity_status: ActivityStatus;
  /** Seconds until the start; 0 after that. */
  time: number;
  /** "2026-12-25 20:00:00" */
  end_at: string;
  /** The kind of minimum that the group has to reach: 0 none, 1 `num` buyers, 2 `num` pieces. */
  condition: 0 | 1 | 2;
  num: number;
  /** The buyers or pieces so far, by the `condition`, and their percentage of `num`. */
  condition_count: number;
  rate: number;
  /** The number of buyers, and of the pieces that they have ordered. */
  user_num: number;
  all_sales: number;
  /** Discounts for a buyer whose order reaches an amount, both in yuan. */
  full_price: { full_price: string; reduce_price: string }[];
  /** 1: the group has reached its minimum. */
  is_success: 0 | 1;
}

/** The distance of a captain: "350m", "1.5km" */
export const distanceText = (metres: number) =>
  metres > 1000 ? `${Math.round(metres / 100) / 10}km` : `${Math.trunc(metres)}m`;

/** A captain's district: "北京市东城区". In cities that are provinces both names are the same, and are shown once. */
export const districtText = ({
  province,
  city,
  district,
}: Pick<Middleman, 'province' | 'city' | 'district'>) =>
  (province === city ? '' : province) + city + district;

/** "提货地址:北京市东城区3号楼架空层" */
export const pickupText = (captain: Middleman) => `提货地址:${districtText(captain)}${captain.detail}`;

/** "12-25 20:00结束" */
export const endText = ({ end_at }: Pick<CommunityActivity, 'end_at'>) => `${end_at.slice(5, 16)}结束`;
