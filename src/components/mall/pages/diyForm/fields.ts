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
  /** Fields of one "line" share a card with their neighbours; "bare" ones have no card. */
  stands?: 'line' | 'bare';
  /** Further props of the widget. */
  more?: Record<string, unknown>;
  /** The widget also gets the `form`, and the index of its field (`at`). */
  needsForm?: true;
}

/**
 * The widgets for each kind of field. All get the field's settings as `value`, its error message as `error`, and the
 * answer as `v-model`.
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
  calendar: { widget: DiyFormCalendar, stands: 'line', needsForm: true },
  phone: { widget: DiyFormPhone, stands: 'line', needsForm: true },
  uimage: { widget: DiyFormUimage, needsForm: true },
  img_upload: { widget: DiyFormUimage, needsForm: true },
  uvideo: { widget: DiyFormUvideo, needsForm: true },
  // Not a field: it only shows something.
  time: { widget: DiyFormTime, stands: 'line' },
  agreement: { widget: DiyFormAgreement, stands: 'bare' },
};
