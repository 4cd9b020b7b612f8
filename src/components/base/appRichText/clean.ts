import DOMPurify from 'dompurify';
import { baseUrl } from '@/core/settings';

const allowedTags = `p div span br hr h1 h2 h3 h4 h5 h6 b strong i em u s del ins sub sup small font center blockquote pre code
  ul ol li dl dt dd a img picture figure figcaption video audio source
  table caption colgroup col thead tbody tfoot tr th td`;
const allowedAttributes = `href src alt title poster loop muted style color size align valign width height colspan rowspan start`;

/**
 * The style properties that a text may set. Others could put content over the rest of the page (`position`), or load a
 * file.
 */
const allowedStyles =
  /^((background-)?color|(font|text|margin|padding|border)-.*|line-height|letter-spacing|white-space(-collapse)?|vertical-align|(max-)?width)$/;

const purifier = DOMPurify(window);

purifier.addHook('afterSanitizeAttributes', (element) => {
  const { style } = element as HTMLElement;
  for (const name of [...(style ?? [])])
    if (!allowedStyles.test(name) || style.getPropertyValue(name).includes('url('))
      style.removeProperty(name);

  for (const name of ['src', 'poster']) {
    const path = element.getAttribute(name);
    // Relative paths are pictures of the server, except for the app's own in `/static`.
    if (path && !/^([a-z]+:|\/\/|\/static\/)/i.test(path))
      element.setAttribute(name, `${baseUrl}/${path.replace(/^\//, '')}`);
  }

  // Without an `alt` text a screen reader would read out the picture's address.
  if (element instanceof HTMLImageElement) element.alt ||= '';
  if (!(element instanceof HTMLMediaElement)) return;
  for (const name of ['controls', 'playsinline']) element.setAttribute(name, '');
  element.setAttribute('preload', 'metadata');
});

/** Removes everything from a server's rich text except for formatted text, links, pictures, audio and video. */
export const clean = (html: string) =>
  purifier.sanitize(html, {
    ALLOWED_TAGS: allowedTags.split(/\s+/),
    ALLOWED_ATTR: allowedAttributes.split(' '),
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
  });

/** The sizes 1 to 7 of font tags, in px. */
const fontSizes = [13, 16, 17, 18, 24, 32, 48];

/**
 * Replaces the font tags of old editors that have a size and nothing else, whose sizes phones don't show as intended.
 * Runs before `clean`.
 */
export function richTextConversion(html: string) {
  /** Whether each font tag that is open at this point was replaced: then its end is, too. */
  const openTags: boolean[] = [];
  return html.replace(/<font size="([1-7])">|<font\b|<\/font>/g, (tag, size?: string) => {
    if (tag === '</font>') return openTags.pop() === false ? tag : '</div>';
    openTags.push(Boolean(size));
    return size ? `<div style="font-size:${fontSizes[Number(size) - 1]}px">` : tag;
  });
}
