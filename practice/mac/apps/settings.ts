/*
 * Draws the Settings window and maps system settings addresses to its panes. The variable
 * `current` names the pane on show, and `show` rebuilds the title, the pane and the sidebar from
 * it and from the Mac's state. A sidebar entry, a privacy row or an address changes `current`
 * through `go`. Switches and radio buttons instead write to the Mac, and the window redraws when
 * the Mac reports a change.
 */
import type { PermissionId } from '../../../src/platform/chromium/protocol.ts'
import { appIcon, element, type IconName, icon, oneWindow } from './element.ts'
import type { Appearance, MacForApps, PracticeApp } from './practice-app.ts'

/**
 * One entry feeds the sidebar, the list under "Privacy & Security", the permission's own pane and
 * the lookup by address.
 */
interface PermissionPane {
  permission: PermissionId
  title: string
  icon: IconName
  why: string
  /** What an address names after its question mark. */
  anchor: string
  /** The person can add an app by dropping it on the list. */
  takesApps?: true
}

/**
 * The order here is the order on screen. A permission that `go` can receive needs an entry,
 * because `show` and `content` look it up without a fallback.
 */
const permissionPanes: PermissionPane[] = [
  {
    permission: 'microphone',
    title: 'Microphone',
    icon: 'microphone',
    why: 'These apps may listen through the microphone.',
    anchor: 'Privacy_Microphone',
  },
  {
    permission: 'screen',
    title: 'Screen Recording',
    icon: 'desk',
    why: 'These apps may see what is on the screen, also while you work in another app.',
    anchor: 'Privacy_ScreenCapture',
    takesApps: true,
  },
  {
    permission: 'accessibility',
    title: 'Accessibility',
    icon: 'person',
    why: 'These apps may control this Mac: they read other apps’ windows, click and type.',
    anchor: 'Privacy_Accessibility',
    takesApps: true,
  },
  {
    permission: 'input',
    title: 'Input Monitoring',
    icon: 'keyboard',
    why: 'These apps may notice the keys that you press in other apps.',
    anchor: 'Privacy_ListenEvent',
    takesApps: true,
  },
  {
    permission: 'automation',
    title: 'Automation',
    icon: 'arrows',
    why: 'These apps may tell other apps what to do.',
    anchor: 'Privacy_Automation',
  },
  {
    permission: 'documents',
    title: 'Files & Folders',
    icon: 'folder',
    why: 'These apps may read and change files in your Documents folder.',
    anchor: 'Privacy_FilesAndFolders',
  },
  {
    permission: 'calendar',
    title: 'Calendars',
    icon: 'calendar',
    why: 'These apps may read and change your calendars.',
    anchor: 'Privacy_Calendars',
  },
  {
    permission: 'reminders',
    title: 'Reminders',
    icon: 'list',
    why: 'These apps may read and change your reminders.',
    anchor: 'Privacy_Reminders',
  },
  {
    permission: 'contacts',
    title: 'Contacts',
    icon: 'card',
    why: 'These apps may read and change your contacts.',
    anchor: 'Privacy_Contacts',
  },
]

/**
 * The value also serves as a class name of the sample picture, as in "sample dark".
 */
const appearances: { value: Appearance; label: string }[] = [
  { value: 'light', label: 'Light' },
  { value: 'dark', label: 'Dark' },
  { value: 'auto', label: 'Automatic' },
]

/**
 * A permission's id is also the name of its pane, so no table between the two is needed.
 */
type Pane = 'general' | 'appearance' | 'privacy' | PermissionId

/** The pane that an "x-apple.systempreferences:" address asks for. */
function paneOf(address: string): Pane | undefined {
  // "x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture" gives the page
  // "com.apple.preference.security" and the anchor "Privacy_ScreenCapture", and so the pane
  // "screen". An address of another kind leaves both undefined and ends at the second check below.
  const [, page, anchor] = /^x-apple\.systempreferences:([\w.-]*)\??(\w*)/.exec(address) ?? []
  if (page?.startsWith('com.apple.Appearance')) return 'appearance'
  if (!page?.startsWith('com.apple.') || !/security|privacy/i.test(page)) return undefined
  // A missing or unknown anchor leads to the list of all permissions.
  return permissionPanes.find((pane) => pane.anchor === anchor)?.permission ?? 'privacy'
}

/**
 * Each call has its own `current`, so a new window starts at "General".
 */
function openSettings(mac: MacForApps) {
  let current: Pane = 'general'

  // These three elements live as long as the window. Redrawing replaces their children, never the
  // elements themselves.
  const sidebar = element('nav', { className: 'rows', ariaLabel: 'Settings' })
  const title = element('h1')
  const pane = element('div', { className: 'pane' })

  // `current` must be set first, as `show` reads it. `open` also uses this function, to follow an
  // address.
  function go(to: Pane) {
    current = to
    show()
  }

  // The label encloses the box, so a click on the text switches it too. The `ariaLabel` keeps the
  // switch's accessible name to the label alone, without the detail, and the tests find it by that
  // name.
  const onOff = (label: string, detail: string, on: boolean, change: (on: boolean) => void) => {
    const box = element('input', { type: 'checkbox', role: 'switch', checked: on, ariaLabel: label })
    // The event comes from a person's action and not from setting `checked` in code, so a redraw
    // does not write the state back.
    box.addEventListener('change', () => change(box.checked))
    return element(
      'label',
      { className: 'setting' },
      element('span', {}, element('strong', {}, label), element('span', { className: 'quiet' }, detail)),
      box,
    )
  }

  function permissionSetting({ permission, why, takesApps }: PermissionPane) {
    const word = mac.permissions()[permission]
    const detail = {
      granted: 'Allowed',
      denied: 'Not allowed',
      restricted: 'Blocked by whoever manages this Mac',
      'not-determined': 'Has not asked yet',
    }[word]
    // Only "granted" shows as on. Switching off stores "denied", so a permission that was switched
    // once does not return to "Has not asked yet" from here.
    const setting = onOff('Jarn', detail, word === 'granted', (on) =>
      mac.setPermission(permission, on ? 'granted' : 'denied'),
    )
    // A restricted permission is not the person's to change. `onOff` always builds an input, so
    // the `!` holds.
    setting.querySelector('input')!.disabled = word === 'restricted'
    const list = element('div', { className: 'group' }, setting)
    if (!takesApps) return [element('p', { className: 'quiet' }, why), list]
    list.append(element('p', { className: 'setting quiet' }, 'Drag an app here to add it.'))
    list.addEventListener('drop', (event) => {
      if (/\/Jarn\.app$/.test(event.dataTransfer?.getData('text/uri-list') ?? ''))
        mac.setPermission(permission, 'granted')
    })
    return [element('p', { className: 'quiet' }, why), list]
  }

  function appearanceSetting() {
    const chosen = mac.appearance()
    return appearances.map(({ value, label }) => {
      // The shared name makes the browser treat the radio buttons as one group, with one of them
      // chosen.
      const choice = element('input', { type: 'radio', name: 'appearance', value, checked: value === chosen })
      // Only the button that becomes chosen fires this event, so the previous one needs no
      // handling.
      choice.addEventListener('change', () => mac.setAppearance(value))
      return element(
        'label',
        { className: 'choice' },
        element('span', { className: `sample ${value}`, ariaHidden: 'true' }),
        element('span', { className: 'caption' }, choice, label),
      )
    })
  }

  // The nodes are made anew on each call, from what the Mac reports at that moment.
  function content(): Node[] {
    if (current === 'general') {
      const login = onOff(
        'Open Jarn at login',
        'It starts when you log in to this Mac.',
        mac.openAtLogin(),
        (on) => mac.setOpenAtLogin(on),
      )
      return [element('div', { className: 'group' }, login)]
    }
    if (current === 'appearance') {
      return [
        element(
          'div',
          { className: 'choices', role: 'radiogroup', ariaLabel: 'Appearance' },
          ...appearanceSetting(),
        ),
      ]
    }
    if (current === 'privacy') {
      const rows = permissionPanes.map((each) =>
        element(
          'button',
          { type: 'button', className: 'setting', onclick: () => go(each.permission) },
          element('span', {}, icon(each.icon), element('strong', {}, each.title)),
          icon('forward'),
        ),
      )
      return [element('div', { className: 'group' }, ...rows)]
    }
    // Only permission ids are left at this point, as the other three panes have returned above.
    return permissionSetting(permissionPanes.find(({ permission }) => permission === current)!)
  }

  // Besides filling the sidebar, this supplies the heading for `show`, so each possible `Pane`
  // needs an entry.
  const entries: { pane: Pane; title: string; icon: IconName; within?: boolean }[] = [
    { pane: 'general', title: 'General', icon: 'cog' },
    { pane: 'appearance', title: 'Appearance', icon: 'sun' },
    { pane: 'privacy', title: 'Privacy & Security', icon: 'lock' },
    ...permissionPanes.map((each) => ({
      pane: each.permission,
      title: each.title,
      icon: each.icon,
      within: true,
    })),
  ]

  function show() {
    // The switch that was just used keeps the focus.
    const focused = [...pane.querySelectorAll('input')].indexOf(document.activeElement as HTMLInputElement)
    title.textContent = entries.find((entry) => entry.pane === current)!.title
    // Replacing the children removes the focused input, so its position had to be read beforehand.
    pane.replaceChildren(...content())
    // The old input is gone, so the one at the same position gets the focus: with the second radio
    // button in use, the index 1 finds the new second one. When the focus was elsewhere the index
    // is -1, which finds nothing.
    pane.querySelectorAll('input')[focused]?.focus()
    sidebar.replaceChildren(
      ...entries.map((entry) =>
        element(
          'button',
          {
            type: 'button',
            className: entry.within ? 'entry within' : 'entry',
            ariaCurrent: entry.pane === current ? 'page' : null,
            onclick: () => go(entry.pane),
          },
          icon(entry.icon),
          entry.title,
        ),
      ),
    )
  }

  const root = element(
    'div',
    { className: 'practice-app settings' },
    element('aside', {}, sidebar),
    element('main', {}, element('header', {}, title), pane),
  )
  const window = mac.openWindow({ title: 'Settings', width: 680, height: 460, content: root })
  // Closing the window does not end the subscription itself. The first change after the root has
  // left the document does.
  const stop = mac.onStateChange(() => (root.isConnected ? show() : stop()))
  show()
  return { window, go }
}

/**
 * Created once for the module, so that each `open` goes through the same wrapper.
 */
const theSettings = oneWindow(openSettings)

export const settings: PracticeApp = {
  name: 'Settings',
  // Other apps open the settings by this id.
  bundleId: 'com.apple.systempreferences',
  icon: appIcon(
    '#7d8590',
    '<g fill="none" stroke="#fff" stroke-width="4" stroke-linecap="round"><path d="M16 22h32M16 32h32M16 42h32"/></g><g fill="#fff"><circle cx="38" cy="22" r="5"/><circle cx="24" cy="32" r="5"/><circle cx="41" cy="42" r="5"/></g>',
  ),
  open(mac, address) {
    const open = theSettings(mac)
    const pane = address && paneOf(address)
    // Without an address, or with one that names no pane, the window keeps the pane it has.
    if (pane) open.go(pane)
  },
}
