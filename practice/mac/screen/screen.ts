/*
 * Assembles the practice Mac's screen from its parts and links it to the process behind it. Calls
 * come in through the global `practiceScreen`, and news goes out as JSON text through `tell`. The
 * shown state takes a round trip: the system menu and the cover only ask for a change, and nothing
 * is redrawn until `show` is called. Anything that can alter the screen's measures, such as a
 * resize, a split or a new state, ends in `tellScreen`, which reports them all afresh.
 */
import type { Answers } from '../../../src/platform/chromium/peer.ts'
import type { Rectangle } from '../../../src/platform/screen.ts'
import { browserCalls } from '../apps/browser/app.ts'
import { element } from '../apps/element.ts'
import { practiceApps } from '../apps/practice-apps.ts'
import { askPermission, showAlert } from './alerts.ts'
import { createApps } from './apps.ts'
import { firstState, type ScreenCalls, type ScreenNews, type ShownState } from './calls.ts'
import { createCarriedFile } from './carried-file.ts'
import { createDesk, levels, stackAt } from './desk.ts'
import { fillDock, jarnIcon } from './dock.ts'
import { pickFiles } from './file-picker.ts'
import { createHelperSide } from './for-helper.ts'
import { createFrames } from './frames.ts'
import { openMenu } from './menu.ts'
import { createMenuBar } from './menu-bar.ts'
import { createNotifications } from './notifications.ts'
import { createPasteboard } from './pasteboard.ts'
import { alertOwners } from './system-apps.ts'

declare global {
  /** Reaches the Mac's process. */
  var tellScreenNews: (news: string) => void
  var practiceScreen: Answers<ScreenCalls>
}

const tell = (news: ScreenNews) => tellScreenNews(JSON.stringify(news))
const byId = (id: string) => document.getElementById(id)!
const screen = byId('screen')
const dark = matchMedia('(prefers-color-scheme: dark)')

/**
 * The apps hold this same object, so `showState` assigns into it. Replacing it would leave them
 * with the old values. It is a copy, which keeps those assignments out of `firstState`.
 */
const state = { ...firstState }
/**
 * Asks for a change but applies nothing here. Permissions are excluded because they go out as news
 * of their own kind.
 */
const change = (changed: Partial<Omit<ShownState, 'permissions'>>) => tell({ kind: 'state', change: changed })

/**
 * The x at which the page is divided into two screens, or null while there is one. At 1000 in a
 * page 1600 wide, the built-in screen is 1000 wide and the second 600.
 */
let splitAt: number | null = null
const builtInWidth = () => splitAt ?? innerWidth

/**
 * The space between the menu bar and the dock, less a gap of 4 pixels. With a bar 30 high and a
 * dock that starts at 800, y is 30 and the height 766. It is measured on each call, so it follows
 * the layout.
 */
function workArea(): Rectangle {
  const top = byId('menu-bar').offsetHeight
  const bottom = byId('dock').offsetTop - 4
  return { x: 0, y: top, width: builtInWidth(), height: bottom - top }
}

const CUTOUT_WIDTH = 210

/**
 * With a cutout, what is left of the built-in width is shared equally by its two sides: a width of
 * 1410 leaves 600 on the left.
 */
const safeArea = () =>
  state.cutout
    ? { top: byId('menu-bar').offsetHeight, leftWidth: (builtInWidth() - CUTOUT_WIDTH) / 2 }
    : { top: 0 }

let frontApp = ''
const desk = createDesk({
  screen,
  workArea,
  // An owner that is in front already is skipped, so its menus are not set again and no news is
  // repeated.
  front(owner) {
    if (owner !== frontApp) setFront(owner)
  },
})
const frames = createFrames({ desk, tell })
const pasteboard = createPasteboard()
const apps = createApps({
  apps: practiceApps,
  desk,
  workArea,
  state,
  setPermission: (permission, word) => tell({ kind: 'permission', permission, word }),
  change,
  openInJarn: (address) => tell({ kind: 'link', address }),
  refuse: (address) =>
    void showAlert(
      screen,
      {
        message: `No app opens “${address.slice(0, 80)}”.`,
        buttons: ['OK'],
        owner: alertOwners.refusal,
      },
      levels.alert,
    ),
})
const menuBar = createMenuBar({
  screen,
  bar: byId('menu-bar'),
  systemMenu: [
    { label: 'Sleep', run: () => change({ asleep: true }) },
    { label: 'Lock Screen', run: () => change({ locked: true }) },
    { label: 'Toggle Camera Cutout', run: () => change({ cutout: !state.cutout }) },
  ],
  trayChosen: (label) => tell({ kind: 'tray-chosen', label }),
})

const jarnMenus = { Jarn: [{ label: 'Quit Jarn', keys: 'cmd+q', run: () => tell({ kind: 'quit-jarn' }) }] }
const menusOf = (app: string) => (app === 'Jarn' ? jarnMenus : apps.menus(app))

/**
 * Makes no comparison with the current front app: a caller that wants to avoid repeated news has
 * to check first, as the desk's callback does.
 */
function setFront(name: string) {
  frontApp = name
  menuBar.setMenus(menusOf(name))
  tell({ kind: 'front', app: name })
}
const finder = practiceApps[0]!.name
setFront(finder)
// When the front app stops running, the first practice app takes its place. A front name that is
// not among the practice apps finds no entry here and keeps the front.
apps.onRunningChange(() => {
  const front = practiceApps.find(({ name }) => name === frontApp)
  if (front && front.name !== finder && !apps.isRunning(front)) setFront(finder)
})
const showJarnInDock = fillDock(byId('dock'), practiceApps, apps, () => tell({ kind: 'dock-icon' }))
const carriedFile = createCarriedFile(screen)

// Listens in the capture phase, so a menu's shortcut is tried before the focused element's own
// handlers. The browser's default is prevented only for keys that the menu bar took.
addEventListener(
  'keydown',
  (event) => {
    if (menuBar.press(event)) event.preventDefault()
  },
  true,
)

/**
 * One button covers the screen for both sleep and lock, and a click asks to end both at once.
 */
const cover = element('button', { type: 'button', className: 'screen-cover' })
cover.style.zIndex = stackAt(levels.cover)
cover.addEventListener('click', () => change({ asleep: false, locked: false }))

/**
 * Takes only the values that changed. They are assigned first because everything below reads
 * `state`, and the measures are told last, once the page has its new styles.
 */
function showState(changed: Partial<ShownState>) {
  Object.assign(state, changed)
  const scheme = { auto: 'light dark', light: 'light', dark: 'dark' }[state.appearance]
  document.documentElement.style.colorScheme = scheme
  byId('menu-bar').style.setProperty('--cutout-width', `${state.cutout ? CUTOUT_WIDTH : 0}px`)
  cover.classList.toggle('asleep', state.asleep)
  cover.textContent = state.asleep ? '' : 'Click to unlock'
  cover.ariaLabel = state.asleep ? 'Wake' : 'Unlock'
  // While both are set, sleep decides the cover's look and label.
  if (state.asleep || state.locked) screen.append(cover)
  else cover.remove()
  apps.stateChanged()
  tellScreen()
}

/**
 * The origin is where the page's corner lies on the real display. The window's side borders are
 * taken as equal, and its remaining height as lying above the page: with x 100, an outer width of
 * 1016 and an inner one of 1000, the page starts at 108.
 */
function tellScreen() {
  tell({
    kind: 'screen',
    size: { width: builtInWidth(), height: innerHeight },
    secondWidth: innerWidth - builtInWidth(),
    workArea: workArea(),
    safeArea: safeArea(),
    origin: {
      x: window.screenX + Math.round((outerWidth - innerWidth) / 2),
      y: window.screenY + outerHeight - innerHeight,
    },
    scaleFactor: devicePixelRatio,
    dark: state.appearance === 'auto' ? dark.matches : state.appearance === 'dark',
  })
}
addEventListener('resize', tellScreen)
dark.addEventListener('change', tellScreen)

globalThis.practiceScreen = {
  show: showState,
  splitAt({ x }) {
    splitAt = x
    screen.style.setProperty('--built-in-width', x === null ? null : `${x}px`)
    // When the split ends, a window that starts beyond the page could no longer be reached, so it
    // moves to the right edge: one 400 wide goes to x 600 in a page 1000 wide. One wider than the
    // page goes to 0. Jarn's windows are not moved here.
    for (const window of desk.windows()) {
      const bounds = window.bounds()
      const isLost = x === null && bounds.x >= innerWidth && window.owner !== 'Jarn'
      if (isLost) window.setBounds({ ...bounds, x: Math.max(0, innerWidth - bounds.width) })
    }
    tellScreen()
  },
  addFrame: ({ frame, microphone, state }) => frames.add(frame, microphone, state),
  changeFrame: ({ frame, state }) => frames.change(frame, state),
  removeFrame: ({ frame }) => frames.remove(frame),
  focusFrame: ({ frame }) => frames.focus(frame),
  raiseFrame({ frame }) {
    menuBar.closeMenu()
    frames.raise(frame)
  },
  frameIs: ({ frame, ...facts }) => frames.learn(frame, facts),
  findFocused: () => frames.of(document.activeElement),
  focusMoved({ frame }) {
    frames.setFocused(frame)
    // The page learns of a focus in another process slightly later than that process.
    if (frame === null) setTimeout(desk.activateFocused, 50)
  },
  // A frame that `frames` knows is answered first. Any other iframe counts as a site, and the rest
  // as the screen itself.
  ownerAt({ x, y }) {
    const element = document.elementFromPoint(x, y)
    return frames.of(element) ?? (element instanceof HTMLIFrameElement ? 'site' : 'screen')
  },
  setTheme: ({ theme }) => screen.style.setProperty('--jarn-scheme', theme),
  showMessage: (box) => showAlert(screen, { ...box, owner: 'Jarn' }, levels.alert),
  pickFiles: (request) => pickFiles(screen, request),
  showNotification: createNotifications(screen),
  popUpMenu: ({ rows, at }) => openMenu(screen, rows, at),
  setTray: menuBar.setTray,
  showJarnInDock: ({ visible }) => showJarnInDock(visible),
  carryFile: carriedFile.carry,
  dropFile: carriedFile.drop,
  askPermission: ({ permission }) => askPermission(screen, permission, apps.openAddress),
  openAddress: ({ address }) => apps.openAddress(address),
  listBundles: () => [
    ...practiceApps.map(({ name, bundleId, icon }) => ({ name, bundleId, icon })),
    { name: 'Jarn', bundleId: 'com.jarn.desktop', icon: jarnIcon },
  ],
  // Gives the modifiers the names of a keyboard event, so that a chord sent from outside takes the
  // same path through the menu bar as a real key.
  pressChord({ code, meta, ctrl, alt, shift }) {
    menuBar.press({ code, metaKey: meta, ctrlKey: ctrl, altKey: alt, shiftKey: shift })
  },
  readClips: pasteboard.read,
  writeClips: pasteboard.write,
  clipState: pasteboard.state,
  readClipboard: () => navigator.clipboard.readText(),
  // Goes through the pasteboard so that the copy carries the extras format and counts itself.
  // Written directly, it would look like a copy from elsewhere.
  writeClipboard: ({ text }) => pasteboard.write({ text }),
  comeForward: ({ app }) => setFront(app),
  ...browserCalls,
  ...createHelperSide({ screen, desk, frames, apps, menusOf }),
  pose: (pose) => frames.pose(screen, pose),
}
