import { own } from '../base/call';

/** What is dropped at the smart bins, by its code in the records. */
export const kinds = ['可回收垃圾', '有害垃圾', '厨余垃圾', '其他垃圾'];

/** Codes this app doesn't know are other waste. */
export const dropKind = (code: number | string) => kinds[Number(code)] ?? kinds[3]!;

/** The points that a drop earns. */
export const DROP_EARNS = 2;
/** What one costs that turns out to be wrong. */
export const WRONG_DROP_COSTS = 2;

/** How often the resident has dropped something. */
export const dropCount = own<void, number>('/rubbisnum/time', { sends: 'form' });

/** A drop at a smart bin. */
export interface Drop {
  rubbishCode: string;
  /** The points that it earned, or cost below 0. */
  integral: number;
  putTime: string;
}

/** The caller's drops, newest first. */
export const myDrops = own<void, Drop[]>('/rubbisnum/number', { sends: 'form' });

/** Those of somebody of the caller's household. */
export const memberDrops = own<{ userId: string }, Drop[]>('/rubbisnum/foulnumber', { sends: 'form' });
