/*
 * Draws the scene, the cover and the small tiles of the member card page, and exports them by
 * path.
 */
import { land, standing, stillLife, tile, tints, type Drawing, type Hill, type Thing } from './compose';

/**
 * The second hill is the higher one and lies in front, under the crown at x 534.
 */
const hills: Hill[] = [
  { x: 330, top: 264, rx: 260, ry: 90, colour: '#FFB04D' },
  { x: 590, top: 226, rx: 330, ry: 140, colour: '#FFC368' },
];

const things: Thing[] = [
  ['crown', 534, 184],
  ['coin', 462, 56],
  ['wrapped-gift', 630, 72],
];

/** Lies on the card's own gold, under words at the left. */
const scene: Drawing = {
  width: 686,
  height: 312,
  body: `<clipPath id="card"><rect width="686" height="312"/></clipPath>
    <circle cx="534" cy="140" r="118" fill="#FFF" opacity=".4"/>
    <g clip-path="url(#card)">${land(hills)}</g>${standing(hills, things)}`,
};

const icons: [name: string, tint: string][] = [
  ['label', tints.pink],
  ['delivery-truck', tints.blue],
  ['wrapped-gift', tints.orange],
  ['headphone', tints.green],
];

/**
 * Icons are numbered from 1 by their place in the list: label is icon1, headphone icon4.
 * Reordering the list changes what an existing path shows.
 */
export const memberCardPictures: Record<string, Drawing> = {
  'static/image/mall/member-card/scene': scene,
  'images/mall/member-card/cover': stillLife(['crown', 'wrapped-gift', 'coin'], 1),
  ...Object.fromEntries(
    icons.map(([name, tint], at) => [`images/mall/member-card/icon${at + 1}`, tile(name, tint, 96)]),
  ),
};
