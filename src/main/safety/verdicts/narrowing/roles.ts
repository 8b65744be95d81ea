/**
 * Classifies role names by pattern and rates how well each suits a kind of step. The patterns
 * match parts of a name in any case, so one list serves differently styled role names.
 */
export const MULTILINE = /textarea|textview/i
export const SINGLELINE = /textfield|searchfield|combobox|input/i
export const TEXT_ENTRY = new RegExp(`${MULTILINE.source}|${SINGLELINE.source}|editable`, 'i')
export const MENUBAR = /menubar/i
const MENU = /menu/i
/**
 * The anchor in `tab$` keeps "table" from counting as a tab.
 */
const PRESSABLE = /button|link|checkbox|radio|switch|toggle|tab$|menuitem|row|cell|disclosure/i
const STATIC = /statictext|heading|label|^text$/i

/** How well a row's role suits the kind of step, from 0.1 to 1. */
export function roleFit(role: string, kind?: string): number {
  const [isEntry, isPressable] = [TEXT_ENTRY.test(role), PRESSABLE.test(role)]
  switch (kind) {
    case 'type':
      return isEntry ? 1 : 0.1
    case 'click':
      if (isPressable) return 1
      return isEntry ? 0.5 : 0.2
    // Menu is tested first, so "menuitem" scores 1 here, not 0.5.
    case 'open_menu':
      if (MENU.test(role)) return 1
      return isPressable ? 0.5 : 0.1
    case 'open_url':
      return isEntry || /link/i.test(role) ? 1 : 0.2
    default:
      if (isEntry || isPressable) return 0.6
      return STATIC.test(role) ? 0.25 : 0.4
  }
}
