/**
 * Wraps the drawing of a good in its packaging, both as SVG text on a field of 32 by 32. The
 * helper places one copy: SVG applies the transforms from right to left, so the content is first
 * turned about its middle at 16 16, then shrunk, then moved, and x and y are the upper left corner
 * of the shrunken field. The packers differ in how many copies they place and in whether these
 * come before or after the packaging's own shapes, which decides what hides what.
 */
const at = (body: string, x: number, y: number, scale: number, turn = 0) =>
  `<g transform="translate(${x} ${y}) scale(${scale}) rotate(${turn} 16 16)">${body}</g>`;

/** How goods are sold, drawn around what is inside. */
export const packed: Record<string, (content: string) => string> = {
  /** What lies aslant, standing up. */
  upright: (content) => at(content, 0, 0, 1, 48),
  // The goods come before the boards, which hide their lower ends: a copy at y 2 with scale 0.36
  // reaches 2 + 11.5 = 13.5, and the top board starts at 11.5.
  crate: (content) => `
    ${at(content, 1.5, 2, 0.36)}${at(content, 19, 2, 0.36)}${at(content, 10, 0, 0.38)}
    <path d="M2 12h28v18H2z" fill="#8F5A2E"/>
    <path d="M1 11.5h30v5H1zM1 18h30v5H1zM1 24.5h30v5H1z" fill="#E0A15C"/>
    <path d="M3 11.5h3.5v18H3zM25.5 11.5H29v18h-3.5z" fill="#C98442"/>`,
  plate: (content) => `
    <ellipse cx="16" cy="25" rx="15.5" ry="4.5" fill="#C9D3E4"/><ellipse cx="16" cy="24" rx="15.5" ry="4.3" fill="#FFF"/>
    <ellipse cx="16" cy="23.6" rx="11" ry="2.6" fill="#E3E9F3"/>
    ${at(content, 3, 11, 0.42)}${at(content, 16, 11, 0.42)}${at(content, 9.2, 7, 0.42)}${at(content, 9.5, 13, 0.42)}`,
  // The content goes last, onto the pale label. At scale 0.31 it is about 9.9 wide, so starting at
  // 11 and 13 centres it on the circle at 16 18.
  sack: (content) => `
    <path d="M8 6c-1-2-1.5-4 0-4h16c1.5 0 1 2 0 4 4 5 5.5 11 5 18-.3 4-2 6-5 6H8c-3 0-4.7-2-5-6-.5-7 1-13 5-18" fill="#E6D3AE"/>
    <path d="M8 6c-4 5-5.5 11-5 18 .3 4 2 6 5 6h2C5 24 6 12 11 6z" fill="#D3BB8E"/><path d="M8 5h16v2H8z" fill="#B5462F"/>
    <circle cx="16" cy="18" r="7" fill="#FFF6E2"/>${at(content, 11, 13, 0.31)}`,
  // The copies lie between the cup's body and its lid and highlight, so they seem to be inside.
  cup: (content) => `
    <path d="M7 9h18l-2.4 20c-.1.6-.6 1-1.2 1H10.600c-.6 0-1.1-.4-1.2-1z" fill="#BFDCF8"/>
    ${at(content, 8.6, 18.8, 0.3)}${at(content, 14.4, 18.4, 0.3)}${at(content, 7.8, 10.8, 0.34)}${at(content, 14.4, 10.2, 0.34)}
    <path d="M6.5 8C7 3.5 11 1.5 16 1.500S25 3.5 25.5 8z" fill="#D9EAFC"/>
    <rect x="5.5" y="7" width="21" height="3" rx="1.5" fill="#FFF"/>
    <path d="M22.8 12l-1.5 14" stroke="#FFF" stroke-linecap="round" opacity=".8"/>`,
  // One large copy reaches down to about y 22, and the rim drawn after it from 18.5 covers its
  // foot.
  pot: (content) => `
    ${at(content, 4.5, -1, 0.72)}
    <path d="M8 21h16l-1.7 8.200c-.1.5-.6.8-1.1.800H10.800c-.5 0-1-.3-1.1-.8z" fill="#C4713F"/>
    <rect x="6.5" y="18.5" width="19" height="4" rx="1.2" fill="#D98652"/>`,
  /** Five of them live in one. */
  bowl: (content) => `
    ${at(content, 2, 8, 0.38)}${at(content, 17.8, 8, 0.38)}${at(content, 9.5, 5, 0.42)}
    ${at(content, 5, 11, 0.36)}${at(content, 15.5, 11, 0.36)}
    <path d="M2 21h28c0 5-3.500 9-8 9H10c-4.500 0-8-4-8-9z" fill="#C4713F"/><rect x="1" y="19" width="30" height="4" rx="1.500" fill="#D98652"/>`,
  // The label spans y 14 to 25, and the content fits in it from 14.7 to 24.3.
  jar: (content) => `
    <rect x="6" y="8" width="20" height="22" rx="4" fill="#BFE0FA"/><rect x="8" y="3" width="16" height="5" rx="1.5" fill="#9AA5B8"/>
    <rect x="7.5" y="11" width="17" height="17.5" rx="3" fill="#E9A55A"/><rect x="6" y="14" width="20" height="11" fill="#FFF"/>
    ${at(content, 11.2, 14.7, 0.3)}<rect x="22.5" y="10" width="1.5" height="18" rx=".7" fill="#FFF" opacity=".6"/>`,
  pouch: (content) => `
    <path d="M7 3h18l-.5 4c2 7 3 14 2.5 21 0 1.5-1 2-2 2H7c-1 0-2-.5-2-2-.5-7 .5-14 2.5-21z" fill="#F2A33C"/>
    <path d="M7 3h18l-.3 3H7.300z" fill="#D08425"/><circle cx="16" cy="18" r="7.5" fill="#FFF"/>${at(content, 10.4, 12.4, 0.35)}`,
  box: (content) => `
    <rect x="3" y="8" width="26" height="21" rx="1.5" fill="#3E9B77"/><rect x="2" y="5" width="28" height="6" rx="1.5" fill="#2F7F60"/>
    <circle cx="16" cy="20" r="7" fill="#FFF"/>${at(content, 10.7, 14.7, 0.33)}`,
  bottle: (content) => `
    <rect x="13" y="1" width="6" height="4" rx="1" fill="#B5462F"/><path d="M13.5 5h5v3c4 1.5 5 4 5 7v13c0 1.5-1 2-2 2h-11c-1 0-2-.5-2-2V15c0-3 1-5.5 5-7z" fill="#F6B93B"/>
    <rect x="8.5" y="15" width="15" height="10" fill="#FFF"/>${at(content, 11.5, 15.5, 0.28)}
    <path d="M10.5 13v-1c.3-1.5 1-2 2-2.5" stroke="#FFF" stroke-linecap="round" fill="none" opacity=".8"/>`,
};
