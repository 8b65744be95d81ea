import type { Kind } from './element.ts'

/** The kinds of elements that get a row, by their tags. Containers have none, except those that scroll. */
export const KINDS = {
  button: { tag: 'button', role: 'AXButton' },
  cell: { tag: 'cell', role: 'AXCell' },
  checkbox: { tag: 'checkbox', role: 'AXCheckBox' },
  combobox: { tag: 'combobox', role: 'AXComboBox' },
  image: { tag: 'image', role: 'AXImage' },
  link: { tag: 'link', role: 'AXLink' },
  menuButton: { tag: 'button', role: 'AXMenuButton' },
  menuItem: { tag: 'menuitem', role: 'AXMenuItem' },
  password: { tag: 'textfield', role: 'AXTextField', subrole: 'AXSecureTextField' },
  radio: { tag: 'radio', role: 'AXRadioButton' },
  row: { tag: 'row', role: 'AXRow' },
  scrollArea: { tag: 'scrollarea', role: 'AXScrollArea' },
  slider: { tag: 'slider', role: 'AXSlider' },
  stepper: { tag: 'stepper', role: 'AXIncrementor' },
  tab: { tag: 'tab', role: 'AXRadioButton', subrole: 'AXTabButton' },
  text: { tag: 'text', role: 'AXStaticText' },
  textArea: { tag: 'textarea', role: 'AXTextArea' },
  textField: { tag: 'textfield', role: 'AXTextField' },
  webPage: { tag: 'webarea', role: 'AXWebArea' },
} satisfies Record<string, Kind>

/** By the numbers of UI Automation's control types. */
export const KINDS_BY_CONTROL_TYPE: Readonly<Record<number, Kind>> = {
  50000: KINDS.button,
  50002: KINDS.checkbox,
  50003: KINDS.combobox,
  50004: KINDS.textField,
  50005: KINDS.link,
  50006: KINDS.image,
  50007: KINDS.row,
  50011: KINDS.menuItem,
  50013: KINDS.radio,
  50015: KINDS.slider,
  50016: KINDS.stepper,
  50019: KINDS.tab,
  50020: KINDS.text,
  50024: KINDS.row,
  50029: KINDS.row,
  50030: KINDS.textArea,
  50031: KINDS.menuButton,
  50035: KINDS.cell,
}
