import type { Component } from 'vue';
import DiyCalc from './DiyCalc.vue';
import DiyFormAgreement from './DiyFormAgreement.vue';
import DiyFormCalendar from './DiyFormCalendar.vue';
import DiyFormInput from './DiyFormInput.vue';
import DiyFormMenu from './DiyFormMenu.vue';
import DiyFormRadio from './DiyFormRadio.vue';
import DiyFormSwitch from './DiyFormSwitch.vue';
import DiyFormTime from './DiyFormTime.vue';
import DiyFormPhone from './DiyFormPhone.vue';
import DiyFormUimage from './DiyFormUimage.vue';
import DiyFormUvideo from './DiyFormUvideo.vue';
import DiyNumberIn from './DiyNumberIn.vue';

interface FieldWidget {
  widget: Component;
  /** A "line" shares a card with its neighbours; "bare" has none. */
  stands?: 'line' | 'bare';
  /** What else it is given. */
  more?: Record<string, unknown>;
  /** It is also given the `form`, and the place where it stands (`at`). */
  joins?: true;
}

/**
 * What draws each kind of field. All are given the field's settings as `value`, what is wrong with it as `error`, and
 * `v-model` with what it says.
 */
export const fieldWidgets: Record<string, FieldWidget> = {
  input: { widget: DiyFormInput, stands: 'line' },
  position: { widget: DiyFormInput, stands: 'line', more: { mode: 'position' } },
  text: { widget: DiyFormInput, more: { mode: 'text' } },
  radio: { widget: DiyFormRadio },
  select: { widget: DiyFormRadio, more: { mode: 'select' } },
  switch: { widget: DiyFormSwitch, stands: 'line' },
  calc: { widget: DiyCalc, stands: 'line' },
  'number-in': { widget: DiyNumberIn, stands: 'line' },
  menu: { widget: DiyFormMenu, stands: 'line' },
  calendar: { widget: DiyFormCalendar, stands: 'line', joins: true },
  phone: { widget: DiyFormPhone, stands: 'line', joins: true },
  uimage: { widget: DiyFormUimage, joins: true },
  img_upload: { widget: DiyFormUimage, joins: true },
  uvideo: { widget: DiyFormUvideo, joins: true },
  // It only shows.
  time: { widget: DiyFormTime, stands: 'line' },
  agreement: { widget: DiyFormAgreement, stands: 'bare' },
};
