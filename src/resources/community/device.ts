import { own } from '../base/call';

/** A device at a drop point for waste. */
export interface Device {
  id: string;
  facilityName?: string;
  model?: string;
  address?: string;
  area?: string;
  /** "1" if the device works. */
  conditionCode: '0' | '1';
  img: string | null;
  /** Repairs of the device, newest first. */
  repairs?: Repair[];
}

export interface Repair {
  time: string;
  repairman: string;
  remark: string;
}

export const isWorking = ({ conditionCode }: Pick<Device, 'conditionCode'>) => conditionCode === '1';

/** The maximum length of the reason for a repair (`remark`). */
export const REASON_LENGTH = 20;

/** The fields by which the list of devices can be filtered; an empty one is ignored. */
interface Filter {
  id: string;
  facilityName: string;
  address: string;
  area: string;
  model: string;
  conditionCode: string;
}
/** The filter that finds all devices. */
export const anyDevice: Filter = {
  id: '',
  facilityName: '',
  address: '',
  area: '',
  model: '',
  conditionCode: '',
};

/** Devices, broken ones first. Servers know this call by a path with two slashes. */
export const devices = own<Filter & { page: number; size: number }, { list: Device[] }>(
  '/facility//query/:page/:size',
);

/** Reports a repair. The repairman may also correct the device's data. */
export const reportRepair = own<
  Pick<Device, 'id' | 'facilityName' | 'model'> & { address: string; remark: string }
>('/wx/addmaintainRecord', { once: true, about: ({ id }) => id });

export interface Cleaning {
  time: string;
  address: string;
}

/** The latest ten cleanings of the logged-in cleaner, newest first; `id` is always empty. */
export const myCleanings = own<{ id: '' }, { list: Cleaning[] }>('/wx//cleanRecord/1/10');
