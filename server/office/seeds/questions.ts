import { TITLE_INSIDE, type FormItem } from '@/resources/mall/pages/formField';

/** The question's title stands inside of its field. */
const titleInside = { list_style: TITLE_INSIDE, style: TITLE_INSIDE };
const options = (...labels: string[]) => labels.map((label) => ({ label }));

/**
 * The questions that the mall adds to the form in which merchants apply for a shop, besides the form's fixed fields.
 */
export const merchantQuestions: FormItem[] = [
  {
    id: 'radio',
    data: {
      title: '货从哪里来',
      is_required: 1,
      ...titleInside,
      list: options('自己种的', '自己做的', '批发进货', '品牌授权', '其他'),
    },
  },
  {
    id: 'uimage',
    data: {
      title: '营业执照或商品照片',
      is_required: 0,
      ...titleInside,
      type: 'ordinary',
      min_num: 0,
      max_num: 3,
    },
  },
];
