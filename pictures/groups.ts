/*
 * Builds the pictures of group buying: entrances with words and things, the ground behind a
 * group's people, and stamps for success and failure. `ground` paints `hills` and then whatever it
 * is given, while `standing` uses the same hills to place house and trees, so both change
 * together.
 */
import { colours, cutout, icon, land, standing, type Drawing, type Hill } from './compose';
import { entrance } from './mallHome';
import { outline } from '../server/mall/posters/outline';

/**
 * The stamp's radii are fixed and fit this size: 55 and half the stroke of 4 make 57 of the 60
 * available.
 */
const SIZE = 120;
/** Pressed onto the goods of a group that has come to its end. */
function stamp(text: string, colour: string): Drawing {
  // The measured width is needed for centring: words 90 wide start at 60 - 45 = 15.
  const words = outline(text, 25, 700);
  // Circles and words turn around this point too, so the tilt doesn't move the stamp.
  const middle = SIZE / 2;
  return {
    width: SIZE,
    height: SIZE,
    body: `<g transform="rotate(-18 ${middle} ${middle})" fill="${colour}" stroke="none">
      <circle cx="${middle}" cy="${middle}" r="55" fill="#FFF" fill-opacity=".85" stroke="${colour}" stroke-width="4"/>
      <circle cx="${middle}" cy="${middle}" r="48" fill="none" stroke="${colour}" stroke-width="1.5" stroke-dasharray="5 4"/>
      <g transform="translate(${middle - words.width / 2} ${middle + 9})">${words.body}</g></g>`,
  };
}

const [WIDTH, HEIGHT] = [686, 300];
/**
 * Together they cover the whole width: the first meets the left side at about y = 110, the second
 * the right side at about y = 124.
 */
const hills: Hill[] = [
  { x: 190, top: 84, rx: 430, ry: 250, colour: '#FFE3AF' },
  { x: 600, top: 118, rx: 400, ry: 250, colour: '#FFD590' },
];
/** What the people of a group sit in front of; a row of four leaves no room for house and trees. */
const ground = (things: string): Drawing => ({ width: WIDTH, height: HEIGHT, body: land(hills) + things });

/** Of groups that buy together. */
export const groupPictures: Record<string, Drawing> = {
  'images/mall/home/to-group': cutout('puzzle-piece', 56),
  'images/mall/menu/group': icon('users-three', colours.ink, 52),
  'images/mall/pt/rice': entrance(
    [686, 288, 216],
    'green',
    ['叫上邻居一起买', '三个人，新米就便宜'],
    [
      ['bare-houses', 424, 96],
      ['cooked-rice', 530, 120],
      ['sheaf-of-rice', 626, 92],
    ],
  ),
  'images/mall/pt/dumplings': entrance(
    [686, 288, 216],
    'pink',
    ['今晚一起包圆', '两人成团，水饺当天送到'],
    [
      ['teapot', 430, 76],
      ['dumpling', 534, 130],
      ['garlic', 628, 64],
    ],
  ),
  'images/mall/pt/two': entrance(
    [333, 170, 134],
    'orange',
    ['两个人就成团', '叫上对门一起买'],
    [['tangerine', 268, 84]],
  ),
  'images/mall/pt/winter': entrance(
    [333, 170, 134],
    'violet',
    ['五人暖冬团', '送长辈正合适'],
    [['scarf', 268, 96]],
  ),
  'plugins/pt/image/group-avatar-BG': ground(''),
  'plugins/pt/image/group-home': ground(
    standing(hills, [
      ['house-with-garden', 58, 88],
      ['deciduous-tree', 600, 76],
      ['evergreen-tree', 650, 58],
    ]),
  ),
  'plugins/pt/image/pt-success': stamp('拼团成功', '#0E7A43'),
  'plugins/pt/image/pt-fail': stamp('拼团失败', '#5F6573'),
};
