/*
 * Turns a table of looks into drawings keyed by image path. Each look pairs its things with a
 * ground number, and both go to `display` with one common size; its key ends the path. The car
 * wash also gets soap bubbles, and the gift card is an empty state instead.
 */
import { cutout, display, emptyState, type Drawing, type Placed } from './compose';

/** What cards are for: the thing, and what comes with it. */
const looks: Record<string, [things: Placed[], ground: number]> = {
  tea: [
    [
      ['bubble-tea', 0.36, 0.85, 0.6],
      ['croissant', 0.7, 0.88, 0.42],
    ],
    1,
  ],
  wash: [[['automobile', 0.5, 0.86, 0.62]], 0],
  baking: [
    [
      ['shortcake', 0.38, 0.82, 0.5],
      ['cupcake', 0.7, 0.88, 0.38],
    ],
    3,
  ],
  flowers: [[['bouquet', 0.5, 0.88, 0.68]], 2],
  haircut: [
    [
      ['barber-pole', 0.34, 0.84, 0.6],
      ['scissors', 0.68, 0.88, 0.44],
    ],
    5,
  ],
  study: [
    [
      ['books', 0.36, 0.83, 0.5],
      ['desk-lamp', 0.77, 0.88, 0.4],
    ],
    0,
  ],
  court: [[['badminton', 0.5, 0.87, 0.62]], 2],
  laundry: [
    [
      ['washing-machine', 0.36, 0.82, 0.54],
      ['coat@#F5ECD9', 0.7, 0.89, 0.42],
    ],
    5,
  ],
  fruit: [
    [
      ['tangerine', 0.36, 0.84, 0.5],
      ['grapes', 0.7, 0.88, 0.4],
    ],
    1,
  ],
  breakfast: [
    [
      ['dumpling', 0.38, 0.86, 0.5],
      ['glass-of-milk', 0.74, 0.88, 0.36],
    ],
    4,
  ],
};

/**
 * The bubbles in `floating` have fixed places and sizes, such as 156 + 52 = 208 for the right
 * edge, so they don't follow a change here.
 */
const SIZE = 240;

/** Soap bubbles in the air, which have no shadow. */
const floating = [
  [30, 34, 68],
  [156, 24, 52],
].map(([x, y, size]) => `<g transform="translate(${x} ${y})">${cutout('bubbles', size).body}</g>`);

export const cardPictures: Record<string, Drawing> = {
  ...Object.fromEntries(
    Object.entries(looks).map(([name, [things, ground]]) => {
      // Takes `body` out so that the bubbles can be appended: coming last, they lie over the car.
      // The other fields pass through as they are.
      const { body, ...size } = display(things, ground, SIZE);
      return [
        `images/mall/cards/${name}`,
        { ...size, body: name === 'wash' ? body + floating.join('') : body },
      ];
    }),
  ),
  // Stands for a card that goes to a friend.
  'images/mall/cards/gift': emptyState(['wrapped-gift', 'love-letter', 'ticket']),
};
