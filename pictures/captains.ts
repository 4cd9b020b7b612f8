import { colours, emptyState, icon, scene, type Drawing } from './compose';

/** Buying with the neighbours, and being the one who hands it over. */
export const captainPictures: Record<string, Drawing> = {
  'images/mall/menu/community': icon('basket', colours.ink, 52),
  'images/mall/menu/captain': icon('megaphone-simple', colours.ink, 52),
  'static/image/mall/community/accepted': emptyState(['basket', 'done', 'houses']),
  'images/mall/community/point': scene({
    width: 750,
    height: 360,
    ground: 96,
    sky: 'day',
    far: [['office-building', 375, 200]],
    near: [
      ['deciduous-tree', 150, 130],
      ['basket', 250, 84],
      ['package', 510, 76],
      ['evergreen-tree', 640, 120],
    ],
  }),
};
