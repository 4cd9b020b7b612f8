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
  layout?: 'line' | 'bare';
  /** Further props of the widget. */
  extraProps?: Record<string, unknown>;
  /** The widget also gets the `form`, and the index of its field (`at`). */
  needsForm?: true;
}

/**
 * The widgets for each kind of field. All get the field's settings as `value`, its error message as `error`, and the
 * answer as `v-model`.
 */
export const fieldWidgets: Record<string, FieldWidget> = {
  input: { widget: DiyFormInput, layout: 'line' },
  position: { widget: DiyFormInput, layout: 'line', extraProps: { mode: 'position' } },
  text: { widget: DiyFormInput, extraProps: { mode: 'text' } },
  radio: { widget: DiyFormRadio },
  select: { widget: DiyFormRadio, extraProps: { mode: 'select' } },
  switch: { widget: DiyFormSwitch, layout: 'line' },
  calc: { widget: DiyCalc, layout: 'line' },
  'number-in': { widget: DiyNumberIn, layout: 'line' },
  menu: { widget: DiyFormMenu, layout: 'line' },
  calendar: { widget: DiyFormCalendar, layout: 'line', needsForm: true },
  phone: { widget: DiyFormPhone, layout: 'line', needsForm: true },
  uimage: { widget: DiyFormUimage, needsForm: true },
  img_upload: { widget: DiyFormUimage, needsForm: true },
  uvideo: { widget: DiyFormUvideo, needsForm: true },
  // Not a field: it only shows something.
  time: { widget: DiyFormTime, layout: 'line' },
  agreement: { widget: DiyFormAgreement, layout: 'bare' },
};
