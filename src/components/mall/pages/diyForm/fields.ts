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
  /** "line": shares a card with neighbouring fields of this layout, "bare": no card. By default a card of its own. */
  layout?: 'line' | 'bare';
  /** Further props of the widget. */
  extraProps?: Record<string, unknown>;
  /** The widget also gets the `form`, and the `index` of its field. */
  needsForm?: true;
}

/**
 * The widget for each kind of field in the operator's forms. All get the field's settings as `value`, its error message
 * as `error`, and the answer as `v-model`.
 */
export const fieldWidgets: Record<string, FieldWidget> = {
  // A text: of one line, a place on the map, or several lines.
  input: { widget: DiyFormInput, layout: 'line' },
  position: { widget: DiyFormInput, layout: 'line', extraProps: { mode: 'position' } },
  text: { widget: DiyFormInput, extraProps: { mode: 'text' } },
  // Options, of which the user chooses one ("radio") or several ("select").
  radio: { widget: DiyFormRadio },
  select: { widget: DiyFormRadio, extraProps: { mode: 'select' } },
  switch: { widget: DiyFormSwitch, layout: 'line' },
  // An amount that is calculated from other fields.
  calc: { widget: DiyCalc, layout: 'line' },
  'number-in': { widget: DiyNumberIn, layout: 'line' },
  // A picker for a date, a time, a region, a store, or options of the operator.
  menu: { widget: DiyFormMenu, layout: 'line' },
  calendar: { widget: DiyFormCalendar, layout: 'line', needsForm: true },
  // A phone number, confirmed by an SMS code.
  phone: { widget: DiyFormPhone, layout: 'line', needsForm: true },
  // The same field for pictures: forms in orders call it "img_upload".
  uimage: { widget: DiyFormUimage, needsForm: true },
  img_upload: { widget: DiyFormUimage, needsForm: true },
  uvideo: { widget: DiyFormUvideo, needsForm: true },
  // A countdown: it stands among the fields, but there is nothing to fill in.
  time: { widget: DiyFormTime, layout: 'line' },
  agreement: { widget: DiyFormAgreement, layout: 'bare' },
};
