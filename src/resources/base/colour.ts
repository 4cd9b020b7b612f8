/** The two colours of texts on coloured backgrounds. */
const [WHITE, INK] = ['#FFFFFF', '#222227'];

/**
 * Reads one of the app's own colours out of its stylesheet, for code that can't use CSS variables: the build, the
 * drawing of pictures, and the native page of the one-tap login. Comments are skipped: they may mention other values.
 */
export function ownColour(styles: string, name: string) {
  const [, colour] =
    new RegExp(`--${name}:\\s*(#[\\da-f]{6})\\s*;`, 'i').exec(styles.replace(/\/\*.*?\*\//gs, '')) ?? [];
  if (!colour) throw new Error(`src/styles/colours.css needs --${name} in six digits, like #2860e8`);
  return colour;
}

/** The relative luminance of a colour, "#0E7A43", plus 0.05, as WCAG's contrast formula needs it. */
function brightness(colour: string) {
  // The three components in "#0E7A43" begin at these positions. As sRGB stores them on a curve, they are made
  // linear first.
  const [red, green, blue] = [1, 3, 5].map((start) => {
    const share = parseInt(colour.slice(start, start + 2), 16) / 255;
    return share > 0.04045 ? ((share + 0.055) / 1.055) ** 2.4 : share / 12.92;
  });
  return red! * 0.2126 + green! * 0.7152 + blue! * 0.0722 + 0.05;
}

/**
 * The text colour on a background that an operator or merchant has chosen: white or ink, whichever has more contrast.
 * The contrast of two colours is the ratio of their brightness: ink has more if colour / INK > WHITE / colour.
 */
export const textColourOn = (colour: string) =>
  brightness(colour) ** 2 > brightness(WHITE) * brightness(INK) ? INK : WHITE;

/** Whether text of this colour, "#0E7A43", needs a dark background. */
export const isBright = (colour = '') => /^#[\da-f]{6}$/i.test(colour) && textColourOn(colour) === INK;
