import { colours, emptyState, icon, type Drawing } from './compose';

/** What clerks see: their entry in the menu, and lists without anything in them. */
export const clerkPictures: Record<string, Drawing> = {
  'images/mall/menu/clerk': icon('identification-badge', colours.ink, 52),
  'images/mall/clerk/order': emptyState(['package', 'shopping-bags']),
  'images/mall/clerk/card': emptyState(['admission-tickets', 'wrapped-gift']),
};
