import { colours, cutout, icon, pageTop, scene, tints, vignette, type Drawing } from './compose';

const { action } = colours;

/** Examples on the cards of the sorting categories. */
const samples = [
  'battery',
  'low-battery',
  'pill',
  'light-bulb',
  'thermometer',
  'nail-polish',
  'bucket',
  'film-frames',
  'newspaper',
  'package',
  'lotion-bottle',
  'canned-food',
  'bottle-with-popping-cork',
  't-shirt',
  'teddy-bear',
  'mobile-phone',
  'books',
  'beverage-box',
  'running-shoe',
  'television',
  'cooked-rice',
  'leafy-green',
  'banana',
  'poultry-leg',
  'fish',
  'egg',
  'teacup-without-handle',
  'peanuts',
  'watermelon',
  'shrimp',
  'bread',
  'bouquet',
  'bone',
  'roll-of-paper',
  'shopping-bags',
  'takeout-box',
  'cigarette',
  'toothbrush',
  'bowl-with-spoon',
  'adhesive-bandage',
];

/**
 * Pictures for sorting garbage and for the smart bin, by their paths. They are stored as PNG, unless the path ends in
 * ".svg". Each thing in a scene has a name, the `x` of its middle, and a size.
 */
export const sortingPictures: Record<string, Drawing> = {
  'pages/garbage/image/tabnav-bg': pageTop(480),
  'pages/garbage/image/search': cutout('magnifying-glass-tilted-left', 176),
  'pages/garbage/image/ai-edit': icon('note-pencil-duotone', action),
  'pages/garbage/image/ai-discem': binWith(
    'recyclable',
    ['newspaper', 'canned-food'],
    ['t-shirt', 'package'],
  ),
  'pages/garbage/image/ai-discem1': binWith(
    'other',
    ['roll-of-paper', 'bone'],
    ['toothbrush', 'takeout-box'],
  ),
  'pages/garbage/image/ai-discem2': binWith('harmful', ['battery', 'pill'], ['thermometer', 'light-bulb']),
  'pages/garbage/image/ai-discem3': binWith('kitchen', ['banana', 'egg'], ['fish', 'leafy-green']),
  'pages/garbage/image/recyclable': cutout('bin-recyclable', 120),
  'pages/garbage/image/kitchen': cutout('bin-kitchen', 120),
  'pages/garbage/image/harmful': cutout('bin-harmful', 120),
  'pages/garbage/image/other': cutout('bin-other', 120),
  'pages/garbage/image/mistakes': cutout('thinking-face', 120),
  'pages/garbage/image/questions': cutout('woman-raising-hand', 120),
  ...Object.fromEntries(samples.map((name) => [`pages/garbage/image/items/${name}`, cutout(name, 80)])),
  'pages/knowledge/image/recycle': cutout('bin-recyclable', 140),
  'pages/knowledge/image/other': cutout('bin-other', 140),
  'pages/knowledge/image/chicken': cutout('bin-kitchen', 140),
  'pages/knowledge/image/harmful': cutout('bin-harmful', 140),

  'pages/garbage-delivery/image/top-bg': pageTop(480),
  'pages/garbage-delivery/image/1': compartment('recyclable', 'newspaper', tints.blue),
  'pages/garbage-delivery/image/2': compartment('other', 'roll-of-paper', tints.orange),
  'pages/garbage-delivery/image/3': compartment('kitchen', 'banana', tints.green),
  'pages/garbage-delivery/image/4': compartment('harmful', 'battery', tints.pink),
  'pages/garbage-delivery/image/recycle': dropResult('newspaper', 'canned-food'),
  'pages/garbage-delivery/image/suc': dropResult('done', 'party-popper'),
  'pages/garbage-delivery/image/badge': icon('seal-fill', '#FFD26B', 200),
  'pages/garbage-delivery/image/thanks': scene({
    width: 520,
    height: 216,
    ground: 56,
    far: [['houses', 136, 130]],
    near: [
      ['smart-bin', 290, 120],
      ['evergreen-tree', 420, 80],
    ],
  }),

  'pages/guide/image/1.svg': vignette(
    [['globe-showing-asia-australia', 300, 280]],
    [
      ['deciduous-tree', 112, 140],
      ['bin-recyclable', 240, 130],
      ['bin-kitchen', 370, 130],
      ['seedling', 490, 90],
    ],
  ),
  'pages/guide/image/2.svg': vignette(
    [
      ['office-building', 350, 230],
      ['woman-raising-hand', 130, 190],
    ],
    [
      ['bin-recyclable', 226, 98],
      ['bin-kitchen', 314, 98],
      ['bin-harmful', 402, 98],
      ['bin-other', 490, 98],
    ],
  ),
  'pages/guide/image/3.svg': vignette(
    [
      ['office-building', 180, 210],
      ['houses', 350, 200],
    ],
    [
      ['deciduous-tree', 90, 130],
      ['evergreen-tree', 256, 80],
      ['delivery-truck', 466, 156],
    ],
  ),
};

/** The picture above a drop's result: the smart bin between two things. */
function dropResult(left: string, right: string) {
  return scene({
    width: 750,
    height: 300,
    ground: 116,
    sky: 'none',
    near: [
      [left, 372, 80],
      ['smart-bin', 530, 210],
      [right, 686, 84],
    ],
  });
}

/** The card of one of a smart bin's four doors, with space for its name at the top. */
function compartment(bin: string, thing: string, tint: string): Drawing {
  const [width, height] = [333, 480];
  const { body } = scene({
    // Wider than the picture: hills grow with the width, and narrower ones would be too steep.
    width: 420,
    height,
    ground: 180,
    sky: 'none',
    near: [
      [`bin-${bin}`, 130, 170],
      [thing, 264, 84],
    ],
  });
  return { width, height, body: `<rect width="${width}" height="${height}" fill="${tint}"/>${body}` };
}

/** A category's bin between garbage that belongs into it. */
function binWith(bin: string, left: [string, string], right: [string, string]) {
  return scene({
    width: 622,
    height: 280,
    ground: 76,
    near: [
      [left[0], 90, 84],
      [left[1], 190, 84],
      [`bin-${bin}`, 311, 150],
      [right[0], 432, 84],
      [right[1], 532, 84],
    ],
  });
}
