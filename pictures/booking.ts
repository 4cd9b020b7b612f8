import { cutout, type Drawing, type Placed } from './compose';

/** What is done at the mall's stores. */
export const visitLooks: Record<string, string[] | Placed[]> = {
  haircut: ['barber-pole', 'scissors', 'hair-pick'],
  'haircut-mirror': ['person-getting-haircut', 'mirror', 'razor'],
  'bike-care': ['bicycle', 'wrench', 'oil-drum'],
  'bike-care-tools': ['toolbox', 'nut-and-bolt', 'gear'],
  'dog-bath': ['dog', 'bathtub', 'bubbles'],
  'dog-bath-done': ['poodle', 'bubbles', 'ribbon'],
  'baking-class': ['plate:cookie', 'woman-cook', 'glass-of-milk'],
  'baking-class-table': ['cupcake', 'egg', 'butter'],
};

/** Of what is booked. */
export const bookingPictures: Record<string, Drawing> = {
  'images/mall/home/to-booking': cutout('bellhop-bell', 56),
};
