import { own } from '../base/call';

/** A category of recyclables. */
export interface Category {
  /** Always a text: as a number it would lose digits. */
  classifyCode: string;
  /** The category's name. */
  classify: string;
  img: string;
  englishName: string;
}
/** An item that belongs to a category. */
export interface RecyclableItem {
  /** The item's name. */
  recycle: string;
  img: string;
}

// The end of both paths asks for page 1 with up to 200 records.
export const categories = own<void, { list: Category[] }>('/classify/getClassify/1/200');
export const itemsOf = own<{ classifyCode: string }, { list: RecyclableItem[] }>('/recycle/getRecycle/1/200');
