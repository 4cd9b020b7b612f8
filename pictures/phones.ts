import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { colours, type Drawing } from './compose';

const icon = readFileSync(join(import.meta.dirname, '../public/icon.svg'), 'utf8');
/** The sign without its ground, which is 256 wide. */
const sign = /<g.*<\/g>/s.exec(icon)![0].replaceAll('currentColor', colours.white);

/** The sign in the middle of a picture of which it takes so much. */
const signIn = (size: number, part: number, ground = '') => ({
  width: size,
  height: size,
  body: `${ground && `<rect x="-1" y="-1" width="${size + 2}" height="${size + 2}" fill="${ground}"/>`}
    <svg x="${(size * (1 - part)) / 2}" y="${(size * (1 - part)) / 2}" width="${size * part}" height="${size * part}" viewBox="0 0 256 256">${sign}</svg>`,
});

const ios = 'ios/App/App/Assets.xcassets';

/** What phones show of the app before it runs, by file, in pixels. */
export const phonePictures: Record<string, Drawing> = {
  [`${ios}/AppIcon.appiconset/AppIcon-512@2x`]: signIn(1024, 1, colours.action),
  [`${ios}/Splash.imageset/splash`]: signIn(1366, 0.2, colours.action),
  // Launchers cut a third off all around, and the start screen as well.
  'android/app/src/main/res/drawable-xxxhdpi/ic_launcher_foreground': signIn(1152, 0.62),
};
