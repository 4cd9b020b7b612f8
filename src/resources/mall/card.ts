/** A card that somebody holds: a clerk takes uses off it in the store. */
export interface MallCard {
  /** A long number, by which the card can be given away: whoever knows it may take it. */
  id: number;
  name: string;
  pic_url: string;
  /** Uses left. */
  surplus_number: number;
  /** 0: it is theirs. Others have got it since. */
  receive_id: number;
  /** 1: it can be used now. */
  is_may_use: 0 | 1;
  /** 1: it may be given away. */
  is_allow_send: 0 | 1;
  /** In place of the usual words and picture, when it is given away. */
  app_share_title: string;
  app_share_pic: string;
}

/** A card that comes with something, such as a recharge. */
export interface CardOffer {
  pic_url: string;
  name: string;
  number: number;
  /** 1: for `expire_day` days. 2: from `begin_time` to `end_time`. */
  expire_type: 1 | 2;
  expire_day: number;
  begin_time: string;
  end_time: string;
  description: string;
}
