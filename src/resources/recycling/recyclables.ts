import { own } from '../base/call';

/** What is recycled: its kinds, and what belongs to each. */
export interface Category {
  /** Text everywhere: as a number it loses digits. */
  classifyCode: string;
  classify: string;
  img: string;
  englishName: string;
}
export interface RecyclableItem {
  recycle: string;
  img: string;
}

export const categories = own<void, { list: Category[] }>('/classify/getClassify/1/200');
export const itemsOf = own<{ classifyCode: string }, { list: RecyclableItem[] }>('/recycle/getRecycle/1/200');
