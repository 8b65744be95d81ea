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

/** What an element is, in the words of macOS, which Jarn uses on every system. */
export interface Kind {
  tag: string
  role: string
  subrole?: string
}

/** The kind of an element that gets a row. */
export const kindOfRole = (role: string, subrole?: string): Kind => ({
  tag: tagOf(role, subrole)!,
  role,
  ...(subrole && { subrole }),
})
