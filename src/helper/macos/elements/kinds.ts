/** The short tags of the elements that get a row. Containers have none, except those that scroll. */
const TAGS: Record<string, string> = {
  AXButton: 'button',
  AXCell: 'cell',
  AXCheckBox: 'checkbox',
  AXComboBox: 'combobox',
  AXDisclosureTriangle: 'disclosuretriangle',
  AXHeading: 'heading',
  AXImage: 'image',
  AXIncrementor: 'stepper',
  AXLink: 'link',
  AXMenuButton: 'menubutton',
  AXMenuItem: 'menuitem',
  AXPopUpButton: 'popupbutton',
  AXRadioButton: 'radio',
  AXRow: 'row',
  AXScrollArea: 'scrollarea',
  AXSlider: 'slider',
  AXStaticText: 'text',
  AXTextArea: 'textarea',
  AXTextField: 'textfield',
  AXWebArea: 'webarea',
  AXWindow: 'window',
}

const TAGS_BY_SUBROLE: Record<string, string> = { AXSwitch: 'switch', AXTabButton: 'tab' }

/** Undefined for a container. */
export const tagOf = (role: string, subrole = ''): string | undefined =>
  TAGS_BY_SUBROLE[subrole] ?? TAGS[role]

export const isTextField = (role: string): boolean =>
  role === 'AXTextField' || role === 'AXTextArea' || role === 'AXComboBox'

export const isPassword = (subrole: string | undefined): boolean => subrole === 'AXSecureTextField'

export const isDialog = (subrole: string | undefined): boolean =>
  subrole === 'AXDialog' || subrole === 'AXSystemDialog'
