import DOMPurify from 'dompurify';
import { baseUrl } from '@/core/settings';

const tags = `p div span br hr h1 h2 h3 h4 h5 h6 b strong i em u s del ins sub sup small font center blockquote pre code
  ul ol li dl dt dd a img picture figure figcaption video audio source
  table caption colgroup col thead tbody tfoot tr th td`;
const attributes = `href src alt title poster loop muted style color size align valign width height colspan rowspan start`;

/** What a text may say of its own look: nothing that leaves its place in the page or loads a file. */
const styles =
  /^((background-)?color|(font|text|margin|padding|border)-.*|line-height|letter-spacing|white-space(-collapse)?|vertical-align|(max-)?width)$/;

const purifier = DOMPurify(window);

purifier.addHook('afterSanitizeAttributes', (element) => {
  const { style } = element as HTMLElement;
  for (const name of [...(style ?? [])])
    if (!styles.test(name) || style.getPropertyValue(name).includes('url(')) style.removeProperty(name);

  for (const name of ['src', 'poster']) {
    const path = element.getAttribute(name);
    // Pictures named by a path are the server's, but for those that the app brings along.
    if (path && !/^([a-z]+:|\/\/|\/static\/)/i.test(path))
      element.setAttribute(name, `${baseUrl}/${path.replace(/^\//, '')}`);
  }

  // Without a text of its own a screen reader would spell out where it lies.
  if (element instanceof HTMLImageElement) element.alt ||= '';
  if (!(element instanceof HTMLMediaElement)) return;
  for (const name of ['controls', 'playsinline']) element.setAttribute(name, '');
  element.setAttribute('preload', 'metadata');
});

/** A server's rich text with nothing in it but text, pictures, sound and films. */
export const clean = (html: string) =>
  purifier.sanitize(html, {
    ALLOWED_TAGS: tags.split(/\s+/),
    ALLOWED_ATTR: attributes.split(' '),
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
  });

const fontSizes = [13, 16, 17, 18, 24, 32, 48];

/** Old editors write font tags, whose sizes no phone shows as meant. */
export const richTextConversion = (html: string) =>
  html
    .replace(/<font size="([1-7])">/g, (_, size) => `<div style="font-size:${fontSizes[size - 1]}px">`)
    .replaceAll('</font>', '</div>');
