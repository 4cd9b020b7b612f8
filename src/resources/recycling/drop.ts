import { own } from '../base/call';

/** The kinds of waste by their codes in the records of drops; the smart bins number them differently (`bin.ts`). */
export const dropKinds = ['可回收垃圾', '有害垃圾', '厨余垃圾', '其他垃圾'];

/** The kind with this code; unknown codes count as other waste. */
export const dropKind = (code: number | string) => dropKinds[Number(code)] ?? dropKinds[3]!;

/** The points for a correct drop. */
export const DROP_POINTS = 2;
/** The points that a drop into the wrong bin costs. */
export const WRONG_DROP_PENALTY = 2;

/** The number of the resident's drops. */
export const dropCount = own<void, number>('/rubbisnum/time', { sends: 'form' });

/** A drop at a smart bin. */
export interface Drop {
  /** The kind of waste, see `dropKind`. */
  rubbishCode: string;
  /** The points earned; negative if the drop was wrong. */
  integral: number;
  putTime: string;
}

/** The resident's drops, newest first. */
export const myDrops = own<void, Drop[]>('/rubbisnum/number', { sends: 'form' });

/** The drops of another member of the resident's household. */
export const memberDrops = own<{ userId: string }, Drop[]>('/rubbisnum/foulnumber', { sends: 'form' });
