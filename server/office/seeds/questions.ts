import { TITLE_INSIDE, type FormItem } from '@/resources/mall/pages/formField';

/** Shows the question's title inside of its field. The app only reads `style` if `list_style` is missing. */
const titleInside = { list_style: TITLE_INSIDE, style: TITLE_INSIDE };
const options = (...labels: string[]) => labels.map((label) => ({ label }));

/**
 * The questions that the mall adds to the form in which merchants apply for a shop, besides the form's fixed fields.
 */
export const merchantQuestions: FormItem[] = [
  {
    id: 'radio', // the merchant chooses one of the options
    data: {
      title: '货从哪里来',
      is_required: 1,
      ...titleInside,
      list: options('自己种的', '自己做的', '批发进货', '品牌授权', '其他'),
    },
  },
  {
    id: 'uimage', // the merchant uploads pictures
    data: {
      title: '营业执照或商品照片',
      is_required: 0,
      ...titleInside,
      type: 'ordinary', // any pictures, not the two sides of a document
      min_num: 0,
      max_num: 3,
    },
  },
];
