/*
 * Builds the pictures of the lottery by path: cutouts of single things, a shine made of rays, and
 * a banner with words for the lottery's service.
 */
import { cutout, land, standing, tints, type Drawing, type Hill } from './compose';
import { words } from './words';

/**
 * Half of it, 170, is written out in the rays, the gradient and the disc, so they have to change
 * with it.
 */
const SHINE = 340;
/** Rays around the middle, which fade towards their ends. */
const rays = Array.from(
  { length: 12 },
  (_, at) => `<path d="M170 170L152 0H188Z" fill="url(#fade)" transform="rotate(${at * 30} 170 170)"/>`,
).join('');

const hills: Hill[] = [
  { x: 560, top: 92, rx: 330, ry: 120, colour: '#FFE0A8' },
  { x: 690, top: 112, rx: 240, ry: 90, colour: '#FFD084' },
];

/**
 * The gradient starts to fade at 0.3 * 170 = 51, but the disc hides everything within 112, where
 * the rays are already about half transparent. In the banner, the words come last, so that no hill
 * covers them.
 */
export const lotteryPictures: Record<string, Drawing> = {
  'images/mall/home/to-lottery': cutout('slot-machine', 56),
  'static/image/mall/lottery/pond': cutout('ferris-wheel', 96),
  'static/image/mall/lottery/scratch': cutout('admission-tickets', 96),
  'static/image/mall/lottery/coin': cutout('coin', 200),
  'images/mall/lottery/box': cutout('wrapped-gift', 220),
  'images/mall/lottery/shine': {
    width: SHINE,
    height: SHINE,
    body: `<defs><radialGradient id="fade" gradientUnits="userSpaceOnUse" cx="170" cy="170" r="170">
      <stop offset=".3" stop-color="#FFD084"/><stop offset="1" stop-color="#FFD084" stop-opacity="0"/>
      </radialGradient></defs>${rays}<circle cx="170" cy="170" r="112" fill="#FFF2DF"/>`,
  },
  'images/mall/lottery/service': {
    width: 686,
    height: 136,
    body: `<rect width="686" height="136" fill="${tints.orange}"/>${land(hills)}${standing(hills, [
      ['headphone', 540, 72],
      ['speech-balloon', 622, 60],
    ])}${words('中奖了怎么领？', 62, 32, 700, '#222227', 32)}${words('添加抽奖客服，随时问', 104, 26, 400, '#555B68', 32)}`,
  },
};
