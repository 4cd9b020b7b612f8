import { COURSE, FURNITURE, OPINION } from './forms';
import { dayIn } from '../../base/days';
import type { FormEntry } from '@/resources/mall/pages/form';

/** The answer to a field; `kind` is the kind of field, such as "radio", which also decides the format of the value. */
const filledField = (kind: string, label: string, value: unknown): FormEntry => ({
  key: kind,
  label,
  value,
  required: 1,
});
/** The button of a form that costs nothing: forms send it as their last field. */
const freeButton = filledField('button', '', { is_pay: 0, num: 1 });

/** Forms that the demo resident has sent: the form's id, how many days ago, and whether the mall has replied. */
export const sentFormSeeds: { form: number; days: number; replied?: true; entries: FormEntry[] }[] = [
  {
    form: OPINION,
    days: 12,
    replied: true,
    entries: [
      filledField('radio', '意见类型', '环境卫生'),
      filledField('text', '您的意见', '3号楼南门的垃圾桶中午就满了，能不能下午再清一次？'),
      filledField('agreement', '《意见征集说明》', {
        is_check: true,
        title: '《意见征集说明》',
        content: '您的意见只用来改进小区的服务，不会公开您的姓名和电话。',
      }),
      freeButton,
    ],
  },
  {
    form: FURNITURE,
    days: 5,
    entries: [
      filledField('input', '联系电话', { text: '13800000001' }),
      filledField('position', '搬运地点', '北京市 东城区 滨江花园'),
      // `alone_at`: a single date. `alone_time`: a time or a slot. `basic`: the form's own options.
      filledField('menu', '所在地区', { type: 'address', text: '北京市 - 东城区' }),
      filledField('menu', '上门日期', { type: 'date', alone_at: dayIn(2) }),
      filledField('menu', '上门时间', { type: 'time', alone_time: '14:00 - 15:00', text: '14:00 - 15:00' }),
      filledField('menu', '家具种类', { type: 'basic', text: '沙发 - 三人沙发' }),
      filledField('uimage', '家具照片', ['/images/mall/goods/chair.png']),
      freeButton,
    ],
  },
  {
    form: COURSE,
    days: 2,
    entries: [
      filledField('input', '姓名', { text: '林晓梅' }),
      filledField('phone', '手机号', { mobile: '13800000001' }),
      filledField('select', '想做的东西', ['茶杯', '小碗']),
      filledField('switch', '带孩子一起来', true),
      freeButton,
    ],
  },
];
