/** A block of a goods' description. Texts are shown as they are, never as HTML. */
export interface DetailBlock {
  /** "line": a horizontal line between other blocks. */
  type: 'line' | 'img' | 'text';
  /** The URL of a picture; empty while it is being uploaded. */
  pic_url?: string;
  text?: string;
}
