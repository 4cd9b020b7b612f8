/** Goods that are booked: for one day, or for some days in a row. Days are written "2026-12-24". */
export interface FormGoods {
  /** Anything but "calendar" is bought without days. */
  form_mode_type: string;
  /** 1: one day. 0: some days in a row. */
  is_alone: 0 | 1;
  /** 1: the last day is the one of leaving, which costs nothing and isn't counted. */
  has_kuatian: 0 | 1;
  /** Follows the number of days: "晚" */
  place_unit: string;
  /** The first and the last day that there is. */
  calendar_start: string;
  calendar_end: string;
  /** From when on one can book: from the first day, from today, or some days after it. */
  is_today: 'none' | 'today' | 'after';
  after_day: number;
  /** 1: no more days in a row than `day_max`. */
  is_day: 0 | 1;
  day_max: number;
  /** 1: a form has to be filled in first. */
  customization_status: 0 | 1;
}

/** A day on which something can be booked. */
export interface BookableDay {
  date: { year: number; month: number; day: number; value: string };
  value: { stock: number; member_price: string; calc_price: string };
}
