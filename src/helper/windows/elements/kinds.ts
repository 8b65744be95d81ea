import type { Kind } from './element.ts'

/** By the numbers of UI Automation's control types. Containers have no row of their own. */
export const KINDS_BY_CONTROL_TYPE: Readonly<Record<number, Kind>> = {
  50000: { tag: 'button', role: 'AXButton' },
  50002: { tag: 'checkbox', role: 'AXCheckBox' },
  50003: { tag: 'combobox', role: 'AXComboBox' },
  50004: { tag: 'textfield', role: 'AXTextField' },
  50005: { tag: 'link', role: 'AXLink' },
  50006: { tag: 'image', role: 'AXImage' },
  50007: { tag: 'row', role: 'AXRow' },
  50011: { tag: 'menuitem', role: 'AXMenuItem' },
  50013: { tag: 'radio', role: 'AXRadioButton' },
  50015: { tag: 'slider', role: 'AXSlider' },
  50016: { tag: 'stepper', role: 'AXIncrementor' },
  50019: { tag: 'tab', role: 'AXRadioButton', subrole: 'AXTabButton' },
  50020: { tag: 'text', role: 'AXStaticText' },
  50024: { tag: 'row', role: 'AXRow' },
  50029: { tag: 'row', role: 'AXRow' },
  50030: { tag: 'textarea', role: 'AXTextArea' },
  50031: { tag: 'button', role: 'AXMenuButton' },
  50035: { tag: 'cell', role: 'AXCell' },
}

export const WEB_PAGE: Kind = { tag: 'webarea', role: 'AXWebArea' }
export const SCROLL_AREA: Kind = { tag: 'scrollarea', role: 'AXScrollArea' }
