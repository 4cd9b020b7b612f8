import type { Reward } from '../people/rewards';
import { BAKING } from './cards';
import { stores } from './stores';
import { dayIn } from '../../base/days';
import { TITLE_INSIDE, type FieldSettings, type FormItem } from '@/resources/mall/pages/formField';
import type { FormButton } from '@/resources/mall/pages/formPrice';

/** A form as the mall's operator has designed it. */
export interface FormSeed {
  name: string;
  /** The file name of the picture above the form. */
  picture: string;
  /** The file name of the picture that orders show for a paid form. */
  cover?: string;
  /** The fields of the form, with its button at the end. */
  list: FormItem[];
  /** The reward for sending the form. For a free form, each user gets it only once. */
  reward?: Reward;
  /** What the mall says to users who have sent the form. */
  said: string;
  /** The page that users can open after sending the form. */
  next?: string;
  /** The answer that the mall's staff gives later. */
  reply?: string;
}

/**
 * A field to fill in; `type` is its widget, such as "radio". `data` are its settings, which `FieldSettings` explains.
 * The field is required unless they say otherwise.
 */
const field = (type: string, title: string, data: FieldSettings = {}): FormItem => ({
  id: type,
  data: { title, is_required: 1, list_style: TITLE_INSIDE, style: TITLE_INSIDE, ...data },
});
const options = (...labels: string[]) => ({ list: labels.map((label) => ({ label })) });

/**
 * The button that sends the form. Sending is free of charge, and always possible, unless the settings in `more` say
 * otherwise; `FormButton` explains them.
 */
const button = (btn_title: string, more: Partial<FormButton> = {}): FormItem => ({
  id: 'button',
  data: {
    btn_title,
    title: '',
    is_pay: 0,
    pay_status: 'alone',
    pay_title: '',
    pay_price: 0,
    user_member_price: 0,
    pay_update: 0,
    pay_price_list: [],
    has_stock: 0,
    stock_num: 0,
    has_limit_stock_num: 1,
    goods_unit: '份',
    has_calendar: 0,
    calendar_key: '',
    before_status: 0,
    before_text: '',
    time_status: 0,
    time_at: '',
    goods: { id: 0, attrs: [], attr_id: 0 },
    ...more,
  } satisfies FormButton,
});

/** The regions in which furniture can be moved. */
const regions = [
  {
    id: 11,
    name: '北京市',
    level: 'province' as const,
    list: [
      {
        id: 1101,
        name: '北京市',
        level: 'city' as const,
        list: [
          { id: 110101, name: '东城区', level: 'district' as const },
          { id: 110105, name: '朝阳区', level: 'district' as const },
        ],
      },
    ],
  },
  {
    id: 13,
    name: '河北省',
    level: 'province' as const,
    list: [
      {
        id: 1310,
        name: '廊坊市',
        level: 'city' as const,
        list: [{ id: 131082, name: '三河市', level: 'district' as const }],
      },
    ],
  },
];

/** The ids of the forms. */
export const [OPINION, COURSE, ROOM, DONATION, FURNITURE, TRIP] = [1, 2, 3, 4, 5, 6] as const;

/** The mall's forms by their ids. A getter (`get list`) computes its days anew for each request. */
export const forms: Record<number, FormSeed> = {
  [OPINION]: {
    name: '给小区提意见',
    picture: 'form-opinion',
    list: [
      field('radio', '意见类型', options('环境卫生', '停车', '电梯', '邻里活动', '其他')),
      field('text', '您的意见', { placeholder: '说得越具体，改得越快', min: 5, max: 200 }),
      field('agreement', '《意见征集说明》', {
        content: '您的意见只用来改进小区的服务，不会公开您的姓名和电话。',
      }),
      button('提交'),
    ],
    // One chance for each prize game.
    reward: { chances: { pond: 1, scratch: 1 } },
    said: '谢谢您，物业会在三天内回复',
    reply: '收到您的意见，已经转给物业经理，本周内会安排处理。',
  },
  [COURSE]: {
    name: '周末陶艺课报名',
    picture: 'form-course',
    get list() {
      return [
        field('input', '姓名', { placeholder: '请填写参加人的姓名', max: 10 }),
        field('phone', '手机号'),
        field('select', '想做的东西', { ...options('茶杯', '花瓶', '小碗', '餐盘'), min: 1, max: 2 }),
        field('switch', '带孩子一起来', { is_required: 0 }),
        // 'ordinary': any pictures, not those of a document.
        field('uimage', '喜欢的样子', { type: 'ordinary', min_num: 0, max_num: 3, is_required: 0 }),
        // A countdown to the end of the registration, and the button, which stops working then.
        { id: 'time', data: { time_status: 1, time_at: `${dayIn(9)} 18:00:00` } },
        button('报名', { time_status: 1, time_at: `${dayIn(9)} 18:00:00` }),
      ];
    },
    reward: { integral: 50, cards: [BAKING] },
    said: '周六下午两点，请到滨江花园活动室',
    next: '/plugins/diy/list/list',
    reply: '名额已经给您留好，围裙和陶土都由我们准备。',
  },
  [ROOM]: {
    name: '邻里客厅',
    picture: 'form-room',
    cover: 'chair-corner',
    get list() {
      return [
        field('input', '联系人', { max: 10 }),
        field('radio', '用途', options('生日聚会', '兴趣小组', '亲子活动', '业主会议', '开课讲座', '其他')),
        field('calendar', '借用日期', {
          key: 'days',
          // Several days in a row (`is_alone` 0). All are paid, also the last one (`has_kuatian` 0).
          is_alone: 0,
          has_kuatian: 0,
          place_unit: '天',
          place_text: '请选择开始和结束的日子',
          // From tomorrow on.
          is_now: 1,
          is_today: 'after',
          after_day: 1,
          start_at: '',
          end_at: dayIn(60),
          // At most 7 days.
          is_day: 1,
          day_max: 7,
        }),
        field('uimage', '布置参考图', { type: 'ordinary', min_num: 0, max_num: 3, is_required: 0 }),
        field('text', '补充说明', { max: 100, is_required: 0 }),
        field('agreement', '《邻里客厅使用须知》', {
          content: '请在晚上九点前离开，带走垃圾，把桌椅放回原处。损坏物品按价赔偿。',
        }),
        button('提交', {
          title: '选择房间',
          is_required: 1,
          is_pay: 1,
          // Several options, each with its price.
          pay_status: 'much',
          // Users choose a number of rooms (`has_stock` 1), up to the stock (`has_limit_stock_num` 0).
          has_stock: 1,
          has_limit_stock_num: 0,
          goods_unit: '间',
          // The price is per day in the calendar above.
          has_calendar: 1,
          calendar_key: 'days',
          pay_price_list: [
            {
              title: '大客厅，坐得下20人',
              pay_price: '150.00',
              user_member_price: '150.00',
              stock_num: 2,
              key: 'large',
            },
            {
              title: '小客厅，坐得下8人',
              pay_price: '80.00',
              user_member_price: '80.00',
              stock_num: 3,
              key: 'small',
            },
          ],
        }),
      ];
    },
    reward: { integral: 50 },
    said: '客厅已经给您留好，当天上午九点到南门服务台取钥匙',
    next: '/plugins/diy/list/list',
    reply: '已为您安排好房间。投影仪放在柜子里，用完请关电源。',
  },
  [DONATION]: {
    name: '给流浪猫添把粮',
    picture: 'form-cats',
    cover: 'catfood-cat',
    list: [
      field('input', '您的名字', { placeholder: '会写在感谢墙上，可以不填', is_required: 0, max: 12 }),
      button('捐助', {
        title: '捐助金额',
        is_pay: 1,
        pay_title: '一袋猫粮',
        pay_price: '20.00',
        user_member_price: '20.00',
        // Users can enter another amount.
        pay_update: 1,
        // The text is a question that users have to confirm.
        before_status: 1,
        before_text: '捐助的款项用来购买猫粮和绝育，不能退回。确认提交吗？',
      }),
    ],
    said: '小猫们今晚能吃饱了，谢谢您',
    reply: '猫粮已经送到三号楼旁边的投喂点，照片贴在公告栏里了。',
  },
  [FURNITURE]: {
    name: '旧家具上门搬运',
    picture: 'form-furniture',
    get list() {
      return [
        // Only digits (`mode` 2).
        field('input', '联系电话', { mode: 2, min: 7, max: 11 }),
        field('position', '搬运地点'),
        field('menu', '所在地区', { type: 'address', type_data: { address: regions } }),
        field('menu', '上门日期', {
          type: 'date',
          type_data: {
            // A single date, from today on.
            date: { type: 'date', show_type: 'alone', is_now: 1, start_at: '', end_at: dayIn(30) },
          },
        }),
        field('menu', '上门时间', {
          type: 'time',
          type_data: {
            // Periods of an hour; `show_type` 'alone' would make them single times.
            time: {
              show_type: '',
              limit_time: 60,
              start_list: [{ time: ['09:00', '12:00'] }, { time: ['14:00', '17:30'] }],
            },
          },
        }),
        field('menu', '家具种类', {
          type: 'basic',
          type_data: {
            basic: [
              { label: '床', child: [{ label: '单人床' }, { label: '双人床' }] },
              { label: '柜子', child: [{ label: '衣柜' }, { label: '书柜' }, { label: '鞋柜' }] },
              { label: '沙发', child: [{ label: '单人沙发' }, { label: '三人沙发' }] },
            ],
          },
        }),
        field('menu', '送到哪个门店', {
          type: 'store',
          is_required: 0,
          type_data: { store: stores.map(({ name }, index) => ({ label: name, value: index + 1 })) },
        }),
        field('uimage', '家具照片', { type: 'ordinary', min_num: 1, max_num: 6 }),
        field('uvideo', '楼道视频', { min_num: 0, max_num: 1, is_required: 0 }),
        button('预约搬运'),
      ];
    },
    said: '师傅会在上门前一小时给您打电话',
    reply: '已安排两位师傅，请提前清空柜子和抽屉。',
  },
  [TRIP]: {
    name: '秋天的郊游',
    picture: 'form-trip',
    list: [
      field('input', '姓名', { max: 10 }),
      // The registration has ended.
      button('报名', { time_status: 1, time_at: `${dayIn(-40)} 18:00:00` }),
    ],
    said: '周日早上八点，南门集合',
  },
};
