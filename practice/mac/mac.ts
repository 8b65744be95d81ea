/*
 * Builds the practice Mac from its parts and connects them. News from the screen's page and input
 * events from documents come in through two listeners, which update the kept state or pass the
 * news to the part concerned; changes of that state then go out to the connected hosts and to the
 * screen. Several parts refer to each other through functions, because some are created later than
 * the code that names them. The screen's page is opened only once they all exist, and each socket
 * given to connect() afterwards gets its own set of answers.
 */
import type { Socket } from 'node:net'
import { connectPeer, type Peer } from '../../src/platform/chromium/peer.ts'
import type {
  HelperCalls,
  HostCalls,
  MacCalls,
  PersonCalls,
  PracticeAccount,
  WatcherCalls,
} from '../../src/platform/chromium/protocol.ts'
import type { Point } from '../../src/platform/screen.ts'
import { type Aim, createAim } from './aim.ts'
import { serveSite } from './apps/sites.ts'
import { createAttendants } from './chromium/attendants.ts'
import type { DevTools } from './chromium/devtools.ts'
import { createFrames, type Frames } from './chromium/frames.ts'
import { createInput, type Input, type InputUse, type Who } from './chromium/input.ts'
import { screenSize } from './chromium/launch.ts'
import { createPictures, type Pictures } from './chromium/pictures.ts'
import { connectScreenPage, type ScreenPage } from './chromium/screen-page.ts'
import { displaysOf } from './displays.ts'
import { createFileDrag, type FileDrag } from './file-drag.ts'
import { createHardware, type Hardware } from './hardware/hardware.ts'
import { createHelper, type Helper, toolCommand, tools } from './helper/answers.ts'
import type { BeyondMac } from './helper/beyond.ts'
import { createFirefox } from './helper/firefox.ts'
import { prepareMails } from './helper/local-sources/mail-files.ts'
import { prepareMessages } from './helper/local-sources/messages-database.ts'
import { answerOneShots, type OneShotCalls } from './helper/one-shot.ts'
import { installBundles } from './home/app-bundles.ts'
import { createHomeDisk } from './home/home-disk.ts'
import { prepareHome } from './home/home-folder.ts'
import { createHosts, type Hosts } from './hosts.ts'
import type { JarnLauncher } from './jarn.ts'
import { answerJarn } from './jarn-answers.ts'
import { servePages } from './page-server.ts'
import { createPermissions, type Permissions } from './permissions.ts'
import { answerPerson } from './person-answers.ts'
import type { DocumentNews, PageOwner, ScreenNews } from './screen/calls.ts'
import { createShells } from './shells/shells.ts'
import { createShortcuts, type Shortcuts } from './shortcuts.ts'
import { createSound, type MacSound } from './sound/sound.ts'
import { keepState, type MacFacts, mirroredOf, type StateKeeper } from './state.ts'

export interface MacDeps {
  devtools: DevTools
  /** What the Mac remembers is kept here. */
  folder: string
  jarn: JarnLauncher
  /** What the native helper can do beyond that of a real Mac; nothing by default. */
  beyond?: readonly BeyondMac[]
  /** The Mac is set to German. */
  german?: boolean | undefined
  /** Grants Jarn every permission before it connects. */
  grantAll?: boolean
  /** Called before the person speaks. */
  onSay?(text: string): void
  /** The user's, when the world has signed them in. */
  account?: PracticeAccount | undefined
  /** The page that shows the mail of Jarn's service. */
  mailAddress?: string
  /** Ends the practice world. */
  shutDown(): void
}

/**
 * The other end of a connection, as the Mac sees it when it makes calls of its own.
 */
type Host = Peer<HostCalls>

/** The parts that the handlers for Jarn and for the person use. */
export interface MacParts extends MacDeps {
  state: StateKeeper
  screen: ScreenPage
  hosts: Hosts
  frames: Frames
  pictures: Pictures
  permissions: Permissions
  shortcuts: Shortcuts
  input: Input
  aim: Aim
  sound: MacSound
  helper: Helper
  hardware: Hardware
  fileDrag: FileDrag
  tools: readonly string[]
  toolCommand: readonly string[]
  /**
   * Rejects when nothing on the Mac opens the address, so callers must handle that.
   */
  openAddress(address: string): Promise<void>
  openApp(app: string): Promise<void>
  setTray(host: Host, tray: Parameters<MacCalls['setTray']>[0]): void
  setDockIcon(host: Host, visible: boolean): void
}

/** What the screen shows of the Mac's state. */
const shownOf = ({ permissions, openAtLogin, locked, asleep, appearance, cutout }: Partial<MacFacts>) => ({
  permissions,
  openAtLogin,
  locked,
  asleep,
  appearance,
  cutout,
})

/** The practice Mac: its screen is up when this resolves. */
export async function startMac(deps: MacDeps) {
  const { devtools, jarn, beyond = [] } = deps
  // The pages are prepared while Chromium is still starting.
  const home = prepareHome(deps.folder)
  // Runs while the page loads and is awaited at the end, so a failure here makes startMac reject.
  const ownData = Promise.all([prepareMessages(home), prepareMails(home)])
  const shells = createShells({ folder: deps.folder, home, toolCommand })
  const address = servePages(
    createHomeDisk(home),
    (request, response) => serveSite(request, response, deps.mailAddress),
    shells.upgrade,
  )
  const state = keepState(deps.folder, screenSize)
  const hardware = createHardware(state)
  const hosts = createHosts(jarn)
  let trayOwner: Host | undefined
  let dockOwner: Host | undefined
  /** Where the screen's page lies on the real display, whose coordinates real events have. */
  let origin: Point = { x: 0, y: 0 }

  // hearScreen and hearDocument use constants that are declared further down, so neither may be
  // called before those exist. Connecting here does not open the address yet; open() does that
  // near the end.
  const { page: screen, open, lost } = await connectScreenPage(devtools, screenSize, hearScreen)
  const attendants = createAttendants(devtools, hearDocument)
  const shortcuts = createShortcuts(attendants.setShortcuts)
  const sound: MacSound = createSound({
    devtools,
    state,
    pageAt: (session) => frames.at(session)?.address.split(/[?#]/)[0]?.split('/').at(-1),
  })
  const frames = createFrames({ devtools, screen, attendants, equipWithSound: sound.equip, openAddress })
  const pictures = createPictures(devtools, screen)
  const permissions = createPermissions(state, screen)
  const fileDrag = createFileDrag(screen, () => state.facts().pointer)
  if (deps.grantAll) permissions.grantAll()
  const input = createInput({
    devtools,
    screen: screen.session,
    // Input that the Mac itself produces is noted here, at the time it is sent. hearDocument skips
    // the same input when it comes back as an event.
    acted(who, pointer, use) {
      pointed(pointer)
      noteInput(who, Date.now(), pointer, use)
    },
    used: (_who, use) => helper.pointerUsed(use),
  })

  // A person's click sets all four facts, with "pointer" as the kind, and a key press does the
  // same with "key". A person's move sets only lastInputAt, and a program's press sets lastInputAt
  // and lastPressAt, so personActedAt stays a sign of the person alone.
  function noteInput(who: Who, at: number, pointer: Point | null, use: InputUse) {
    state.change({
      // A real Mac counts what programs send, too.
      lastInputAt: at,
      ...(use === 'press' && { lastPressAt: at }),
      ...(who === 'person' &&
        use !== 'move' && { personActedAt: at, lastInputKind: pointer ? 'pointer' : 'key' }),
    })
  }

  // Keyboard input has no pointer and leaves the last position as it was.
  function pointed(pointer: Point | null) {
    if (!pointer) return
    state.change({ pointer })
    frames.pointerMoved(pointer)
    fileDrag.moved(pointer)
  }

  async function openAddress(link: string) {
    // Jarn's own links go to its hosts, in upper or lower case; the screen's page gets the rest
    // and answers whether an app took it.
    if (/^jarn:/i.test(link)) hosts.openLink(link)
    else if (!(await screen.call('openAddress', { address: link }))) throw new Error(`no app opens ${link}`)
  }

  async function openApp(name: string) {
    if (!(await screen.call('openApp', { name }))) throw new Error(`there is no app ${name}`)
  }

  function hearScreen(news: ScreenNews) {
    if (news.kind === 'screen') {
      // Kept for hearDocument, which needs it to turn an event's coordinates into those of the
      // screen.
      origin = news.origin
      state.change({ displays: displaysOf(news) })
      frames.setScreenIsDark(news.dark)
    } else if (news.kind === 'state') state.change(news.change)
    else if (news.kind === 'front') {
      // On a busy machine, the click that brings an app forward may have begun long ago.
      if (input.isPressing('person')) {
        // A press that is still held counts as made now, so that it does not seem older than the
        // change of app it led to.
        const at = Date.now()
        state.change({ lastInputAt: at, lastPressAt: at, personActedAt: at })
      }
      state.change({ frontApp: news.app })
    } else if (news.kind === 'permission') permissions.set(news.permission, news.word)
    else if (news.kind === 'tray-chosen') trayOwner?.tell('trayChosen', { label: news.label })
    else if (news.kind === 'dock-icon') dockOwner?.tell('dockIconClicked')
    else if (news.kind === 'link') openAddress(news.address).catch(showFailure)
    else if (news.kind === 'quit-jarn') jarn.quit()
    else frames.hearScreen(news)
  }

  // Gives a link that could not be opened a visible warning, since nobody awaits the opening that
  // hearScreen starts.
  const showFailure = ({ message }: Error) =>
    screen.tell('showMessage', { type: 'warning', message, buttons: ['OK'] })

  /** The owner of the page that last received a pointer event. */
  let pointedOwner: PageOwner = 'screen'
  // Events of documents are dropped until the screen's page has opened.
  let isUp = false
  function hearDocument(session: string, news: DocumentNews) {
    if (!isUp) return
    // Stands apart from the chain below, so it also runs for a click in a page that lets clicks
    // through, whose input is otherwise ignored.
    if (news.kind === 'input' && news.use === 'click') fileDrag.pressed()
    if (news.kind === 'shortcut') shortcuts.pressed(news.chord)
    else if (news.kind === 'chord') screen.tell('pressChord', news.chord)
    else if (news.kind === 'released') fileDrag.released()
    else if (news.kind === 'talk-keys') hardware.change({ keysHeld: news.held })
    else if (news.kind !== 'input') frames.hear(session, news)
    else if (!frames.at(session)?.state.clickThrough) {
      const { pointer, at } = news
      // Comes before the check for the Mac's own input, so that the owner is up to date after
      // simulated events too.
      if (pointer)
        pointedOwner = session === screen.session ? 'screen' : (frames.at(session)?.number ?? 'site')
      // Without this return, input that the Mac caused would be noted twice, and the second time
      // as the person's.
      if (input.caused(at)) return
      // A pointer without a use has only moved. A click is a press, and so is an event without a
      // pointer, which noteInput then records as a key.
      const use = news.use === 'scroll' ? 'scroll' : pointer && !news.use ? 'move' : 'press'
      noteInput('person', Math.round(at), pointer, use)
      // With the origin at (0, 30), a real event at (100, 130) is at (100, 100) on the practice
      // screen.
      pointed(pointer && { x: pointer.x - origin.x, y: pointer.y - origin.y })
      // Must follow pointed(), because the position is read back from the state.
      if (news.use) void helper.pointerUsed({ kind: news.use, ...state.facts().pointer })
    }
  }

  // The owner is passed as a function because it changes with each pointer event that hearDocument
  // takes in.
  const aim = createAim({ devtools, screen, input, pointedOwner: () => pointedOwner })
  const helper = createHelper({
    home,
    beyond,
    devtools,
    screen,
    pictures,
    shells,
    input,
    aim,
    hardware,
    firefox: createFirefox(home),
    sound,
    state: state.facts,
    onChange: state.onChange,
    jarnPid: hosts.firstPid,
    isJarnPage: (session) => frames.at(session) !== undefined,
    runInTab: frames.runInTab,
    askPermission: permissions.ask,
    openAddress,
    openApp,
  })
  await attendants.attend(screen.session, { role: 'screen', takesKeyboard: true })
  // The server may still be starting, hence the inner await. The secret stands after "#", a part
  // of the address that a browser does not send to the server.
  await open(`${await address}${deps.german ? '?language=de' : ''}#${shells.secret}`)
  isUp = true

  // A change holds just the facts that were set. One with only a new pointer leaves every field of
  // shownOf undefined, so the screen is told nothing, and an absent "asleep" is neither a suspend
  // nor a resume.
  state.onChange((change) => {
    const { asleep } = change
    const mirrored = mirroredOf(change)
    if (Object.keys(mirrored).length > 0) hosts.tellAll('stateChanged', mirrored)
    if (asleep !== undefined) hosts.tellAll('power', { event: asleep ? 'suspend' : 'resume' })
    const shown = shownOf(change)
    if (Object.values(shown).some((value) => value !== undefined)) screen.tell('show', shown)
  })
  // The full state is sent after the listener above is registered, so a change that happens
  // meanwhile still reaches the screen.
  const [bundles] = await Promise.all([
    screen.call('listBundles'),
    screen.call('show', shownOf(state.facts())),
  ])
  installBundles(home, bundles)
  await ownData

  const parts: MacParts = {
    ...deps,
    screen,
    state,
    hosts,
    frames,
    pictures,
    permissions,
    shortcuts,
    input,
    aim,
    sound,
    helper,
    hardware,
    fileDrag,
    tools,
    toolCommand,
    openAddress,
    openApp,
    // The last host to show the icon owns it. Another host's request to hide it is ignored, so a
    // host that disconnects cannot remove an icon that a newer one has shown. The tray below
    // follows the same rule.
    setDockIcon(host, visible) {
      if (!visible && host !== dockOwner) return
      dockOwner = visible ? host : undefined
      screen.tell('showJarnInDock', { visible })
    },
    setTray(host, tray) {
      if (!tray && host !== trayOwner) return
      trayOwner = tray ? host : undefined
      screen.tell('setTray', tray)
    },
  }
  const person = answerPerson(parts)

  return {
    screenLost: lost,
    // Each connection can make the calls of Jarn, the helper, the tools and the person alike.
    // Where two sets have a call of the same name, the later one in the list wins.
    connect(socket: Socket) {
      // The answers are needed to create the peer, so they get it through a function and may call
      // that only once connectPeer has returned.
      const ours = helper.answer(() => host)
      const host: Peer<HostCalls & WatcherCalls> = connectPeer<
        MacCalls & HelperCalls & OneShotCalls & PersonCalls,
        HostCalls & WatcherCalls
      >(
        socket,
        {
          ...ours.answers,
          ...answerOneShots(ours.answers, beyond),
          ...person,
          ...answerJarn(() => host, parts),
        },
        () => {
          // Runs when the connection closes. Every part that keeps something for this host must
          // let go of it here; the last two calls do nothing if another host has become the owner.
          ours.close()
          hosts.forget(host)
          frames.forget(host)
          shortcuts.forget(host)
          parts.setTray(host, null)
          parts.setDockIcon(host, false)
        },
      )
    },
  }
}
