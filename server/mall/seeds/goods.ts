import type { FormGoods } from '@/resources/mall/booking';
import type { GoodsDetail, GoodsType } from '@/resources/mall/goods';

/** Some goods of the mall as its first records have them; money is in yuan. */
export interface GoodsSeed {
  name: string;
  subtitle?: string;
  /** Paths; the first is the cover. */
  pictures: string[];
  video?: string;
  price: number;
  /** Struck through. */
  original?: number;
  sold: number;
  unit?: string;
  type?: GoodsType;
  /** The option groups, and pictures for those of the first. */
  options?: Record<string, string[]>;
  optionPictures?: string[];
  /** What each kind costs on top; kinds go through the last group first. */
  more?: number[];
  /** How much there is of each kind, and the kinds of which there is nothing; true for all. */
  stock?: number;
  soldOut?: true | number[];
  /** Which part of the price members pay. */
  member?: number;
  vip?: string;
  /** The price has to be asked for. */
  negotiable?: 1;
  fresh?: true;
  gone?: true;
  /** Seconds from the first start until they can be bought. */
  sellIn?: number;
  least?: number;
  most?: number;
  /** Not for partners. */
  subsidised?: 1;
  mch?: number;
  /** How they are booked; the days begin today. */
  form?: Omit<FormGoods, 'calendar_start' | 'calendar_end'>;
  services?: string[];
  guarantee?: string;
  params?: [label: string, value: string][];
  delivery?: Partial<GoodsDetail['goods_marketing']>;
  express?: string;
  award?: Partial<GoodsDetail['goods_marketing_award']>;
  /** Rich text. */
  detail?: string;
}

interface Category<Below> {
  name: string;
  picture: string;
  below: Below[];
}

const picture = (name: string) => `/images/goods/${name}.png`;

export const catalogue: Category<Category<Omit<Category<never>, 'below'> & { goods: GoodsSeed[] }>>[] = [
  {
    ...{ name: '冬日暖物', picture: picture('scarf') },
    below: [
      {
        ...{ name: '围巾手套', picture: picture('gloves') },
        below: [
          {
            ...{ name: '围巾', picture: picture('scarf') },
            goods: [
              {
                ...{ name: '羊毛围巾手套礼盒，柔软不扎脖子，冬天送长辈正合适', price: 89, original: 129 },
                ...{ subtitle: '三种颜色，礼盒装好就能送人', sold: 326, fresh: true, vip: '9.5' },
                pictures: [picture('scarf'), picture('gloves')],
                options: {
                  颜色: ['燕麦色', '石榴红', '雾霾蓝'],
                  款式: ['单条围巾', '围巾+手套', '亲子两条'],
                },
                optionPictures: [picture('scarf'), picture('gloves'), picture('hat')],
                ...{ soldOut: [2, 5], express: '快递包邮', award: { integral: '20' } },
              },
              {
                ...{
                  name: '加厚毛圈袜 5双装',
                  price: 35.9,
                  original: 49,
                  sold: 808,
                  member: 0.9,
                  vip: '9.5',
                },
                pictures: [picture('socks')],
              },
            ],
          },
        ],
      },
    ],
  },
  {
    ...{ name: '生活服务', picture: picture('bottle') },
    below: [
      {
        ...{ name: '预约服务', picture: picture('bottle') },
        below: [
          {
            ...{ name: '住宿', picture: picture('lamp') },
            goods: [
              {
                ...{
                  name: '江畔民宿，亲友来访就住楼下',
                  price: 168,
                  sold: 46,
                  unit: '间',
                  type: 'form-goods',
                },
                pictures: [picture('lamp')],
                options: { 房型: ['大床房', '家庭房'] },
                ...{ more: [0, 60], stock: 3 },
                form: {
                  ...{ form_mode_type: 'calendar', is_alone: 0, has_kuatian: 1, place_unit: '晚' },
                  ...{ is_today: 'today', after_day: 0, is_day: 1, day_max: 14, customization_status: 0 },
                },
              },
              {
                ...{
                  name: '上门深度保洁，四小时两位阿姨',
                  price: 198,
                  sold: 112,
                  unit: '次',
                  type: 'form-goods',
                },
                pictures: [picture('broom')],
                stock: 4,
                form: {
                  ...{ form_mode_type: 'calendar', is_alone: 1, has_kuatian: 0, place_unit: '天' },
                  ...{ is_today: 'after', after_day: 1, is_day: 0, day_max: 0, customization_status: 0 },
                },
              },
              {
                ...{
                  name: '江畔影院观影券，当天可用',
                  price: 39,
                  original: 55,
                  sold: 530,
                  unit: '张',
                  type: 'ecard',
                },
                pictures: [picture('camera')],
              },
            ],
          },
        ],
      },
    ],
  },
];
