import { type Kind, kindOfRole } from '../../program/element-kind.ts'

/** The kinds of elements that get a row, by their tags. Containers have none, except those that scroll. */
export const KINDS = {
  button: kindOfRole('AXButton'),
  cell: kindOfRole('AXCell'),
  checkbox: kindOfRole('AXCheckBox'),
  combobox: kindOfRole('AXComboBox'),
  image: kindOfRole('AXImage'),
  link: kindOfRole('AXLink'),
  menuButton: kindOfRole('AXMenuButton'),
  menuItem: kindOfRole('AXMenuItem'),
  password: kindOfRole('AXTextField', 'AXSecureTextField'),
  radio: kindOfRole('AXRadioButton'),
  row: kindOfRole('AXRow'),
  scrollArea: kindOfRole('AXScrollArea'),
  slider: kindOfRole('AXSlider'),
  stepper: kindOfRole('AXIncrementor'),
  tab: kindOfRole('AXRadioButton', 'AXTabButton'),
  text: kindOfRole('AXStaticText'),
  textArea: kindOfRole('AXTextArea'),
  textField: kindOfRole('AXTextField'),
  webPage: kindOfRole('AXWebArea'),
}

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
