import { COURSE, FURNITURE, OPINION } from './forms';
import { dayIn } from '../../base/days';
import type { FormEntry } from '@/resources/mall/pages/form';

const say = (key: string, label: string, value: unknown): FormEntry => ({ key, label, value, required: 1 });
const free = say('button', '', { is_pay: 0, num: 1 });

/** Forms that the demo resident has sent, and whether the mall has answered. */
export const sent: { form: number; days: number; replied?: true; entries: FormEntry[] }[] = [
  {
    form: OPINION,
    days: 12,
    replied: true,
    entries: [
      say('radio', '意见类型', '环境卫生'),
      say('text', '您的意见', '3号楼南门的垃圾桶中午就满了，能不能下午再清一次？'),
      say('agreement', '《意见征集说明》', {
        is_check: true,
        title: '《意见征集说明》',
        content: '您的意见只用来改进小区的服务，不会公开您的姓名和电话。',
      }),
      free,
    ],
  },
  {
    form: FURNITURE,
    days: 5,
    entries: [
      say('input', '联系电话', { text: '13800000001' }),
      say('position', '搬运地点', '北京市 东城区 滨江花园'),
      say('menu', '所在地区', { type: 'address', text: '北京市 - 东城区' }),
      say('menu', '上门日期', { type: 'date', alone_at: dayIn(2) }),
      say('menu', '上门时间', { type: 'time', alone_time: '14:00 - 15:00', text: '14:00 - 15:00' }),
      say('menu', '家具种类', { type: 'basic', text: '沙发 - 三人沙发' }),
      say('uimage', '家具照片', ['/images/mall/goods/chair.png']),
      free,
    ],
  },
  {
    form: COURSE,
    days: 2,
    entries: [
      say('input', '姓名', { text: '林晓梅' }),
      say('phone', '手机号', { mobile: '13800000001' }),
      say('select', '想做的东西', ['茶杯', '小碗']),
      say('switch', '带孩子一起来', true),
      free,
    ],
  },
];
