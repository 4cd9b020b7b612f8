import { own } from '../base/call';

/** A device at a drop point, and how it is. */
export interface Device {
  id: string;
  facilityName?: string;
  model?: string;
  address?: string;
  area?: string;
  /** "1" works. */
  conditionCode: '0' | '1';
  img: string | null;
  /** What was done to it, newest first. */
  repairs?: Repair[];
}

export interface Repair {
  time: string;
  repairman: string;
  remark: string;
}

export const works = ({ conditionCode }: Pick<Device, 'conditionCode'>) => conditionCode === '1';

export const REASON_LENGTH = 20;

interface Filter {
  id: string;
  facilityName: string;
  address: string;
  area: string;
  model: string;
  conditionCode: string;
}
/** Asks for all. */
export const anyDevice: Filter = {
  id: '',
  facilityName: '',
  address: '',
  area: '',
  model: '',
  conditionCode: '',
};

/** Devices, those out of order first. */
export const devices = own<Filter & { page: number; size: number }, { list: Device[] }>(
  '/facility//query/:page/:size',
);

/** Reports a repair, with what the repairman has corrected of the device. */
export const reportRepair = own<
  Pick<Device, 'id' | 'facilityName' | 'model'> & { address: string; remark: string }
>('/wx/addmaintainRecord', { once: true, about: ({ id }) => id });

export interface Cleaning {
  time: string;
  address: string;
}

/** The caller's cleanings, newest first. */
export const myCleanings = own<{ id: '' }, { list: Cleaning[] }>('/wx//cleanRecord/1/10');
