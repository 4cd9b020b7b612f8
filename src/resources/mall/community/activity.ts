/** A neighbour at whose door a group picks up what it has bought together. */
export interface Middleman {
  /** 0 for who is none, or where there is none. */
  id: number;
  /** What calls and links name them by, as `middleman_id`. */
  user_id: number;
  name: string;
  mobile: string;
  avatar: string;
  /** Where the goods are picked up. */
  province: string;
  city: string;
  district: string;
  detail: string;
  /** The place as people call it: "滨江花园南门" */
  location: string;
  /** In metres; missing where nobody knows where the person is. */
  distance?: number;
  /** 0: the link that has led here says whose group it is. */
  is_allow_change: 0 | 1;
  apply_at: string;
}

/** Where nobody is a captain, pages say no more than that. */
export const nobody: Middleman = {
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

/** 0: still to come. 1: runs. 2: over. 3: the mall has taken it down. */
export type ActivityStatus = 0 | 1 | 2 | 3;

/** What one captain's neighbours buy together for a while; all that is counted is of this group. */
export interface CommunityActivity {
  id: number;
  title: string;
  activity_status: ActivityStatus;
  /** Seconds until it begins. */
  time: number;
  /** "2026-12-25 20:00:00" */
  end_at: string;
  /** What it takes: 0 nothing, 1 so many people, others so many pieces. */
  condition: 0 | 1 | 2;
  num: number;
  /** How many there are of them, and how much of it that is, in percent. */
  condition_count: number;
  rate: number;
  /** The people in it, and the pieces that they have. */
  user_num: number;
  all_sales: number;
  /** Who buys for enough pays less: amounts in yuan. */
  full_price: { full_price: string; reduce_price: string }[];
  /** 1: the group has what it takes. */
  is_success: 0 | 1;
}

/** How a distance is written beside a captain: "350m", "1.5km" */
export const spaceText = (metres: number) =>
  metres > 1000 ? `${Math.round(metres / 100) / 10}km` : `${Math.trunc(metres)}m`;

/** Where a captain is: "北京市东城区", as a city that is a province has its name once. */
export const placeOf = ({ province, city, district }: Pick<Middleman, 'province' | 'city' | 'district'>) =>
  (province === city ? '' : province) + city + district;

/** "提货地址:北京市东城区3号楼架空层" */
export const pickupText = (captain: Middleman) => `提货地址:${placeOf(captain)}${captain.detail}`;

/** "12-25 20:00结束" */
export const endText = ({ end_at }: Pick<CommunityActivity, 'end_at'>) => `${end_at.slice(5, 16)}结束`;
