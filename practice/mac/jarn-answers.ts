/*
 * Turns the calls of one connected Jarn into calls on the parts of the practice Mac. Handlers for
 * things that belong to one Jarn, such as frames, shortcuts and the tray, pass `host()` along to
 * say whose they are. Clipboard, dialogs and notifications go to the one `screen` without it.
 * Facts are read from `state` at the time of a call, never kept here.
 */
import type { Answers, Peer } from '../../src/platform/chromium/peer.ts'
import type { HostCalls, MacCalls } from '../../src/platform/chromium/protocol.ts'
import type { MacParts } from './mac.ts'
import { mirroredOf } from './state.ts'

/** The handlers for one Jarn's calls to the Mac. `host` is its end of the connection. */
export function answerJarn(host: () => Peer<HostCalls>, mac: MacParts): Answers<MacCalls> {
  // `host` is not called here but inside the handlers, so they can be built before the connection
  // they belong to exists.
  const { devtools, screen, state, hosts, frames, pictures, permissions, shortcuts } = mac
  return {
    join(who) {
      // Registers the Jarn first: `relaunch` finds a process only for a joined host, and links
      // that were waiting are told to it at this point, before the reply below.
      hosts.join(host(), who)
      // Every app is in the Dock until it leaves it.
      mac.setDockIcon(host(), true)
      return { state: mirroredOf(state.facts()), tools: [...mac.tools], toolCommand: [...mac.toolCommand] }
    },
    createFrame: (frame) => frames.create(host(), frame),
    changeFrame: ({ id, state: change }) => frames.change(host(), id, change),
    loadFrame: ({ id, address }) => frames.load(host(), id, address),
    reloadFrame: ({ id }) => frames.reload(host(), id),
    focusFrame: ({ id }) => frames.focus(host(), id),
    closeFrame: ({ id }) => frames.close(host(), id),
    raiseFrame: ({ id }) => frames.raise(host(), id),
    dragFile: mac.fileDrag.start,
    setDockIcon: ({ visible }) => mac.setDockIcon(host(), visible),
    runInFrame: ({ id, script }) => frames.run(host(), id, script),
    captureFrame({ id }) {
      // A frame can be known and still have no session, in which case there is nothing to picture.
      const { number, session } = frames.find(host(), id)
      if (!session) throw new Error(`frame ${id} has no document`)
      return pictures.frame(number, session)
    },
    muteFrame: ({ id, muted }) => frames.mute(host(), id, muted),
    async captureScreen(size) {
      if (state.facts().permissions.screen !== 'granted') {
        // The question is asked without waiting for its answer, so this call returns an empty list
        // and a later one has to fetch the pictures. The empty catch keeps a rejected question
        // from becoming an unhandled rejection.
        permissions.ask('screen').catch(() => {})
        return []
      }
      // A size of 0 by 0 still lists every display, each with an empty image, and takes no
      // picture.
      const sources = state.facts().displays.map(async ({ id, bounds }) => ({
        displayId: id,
        image: size.width > 0 && size.height > 0 ? await pictures.withoutProtected(bounds, { size }) : '',
      }))
      // Keeps the order of the displays. If one picture fails, the whole call fails.
      return Promise.all(sources)
    },
    showMessage: (box) => screen.call('showMessage', box),
    pickFiles: (request) => screen.call('pickFiles', request),
    showNotification: (notification) => screen.call('showNotification', notification),
    // The menu opens where the pointer is at the time of the call.
    popUpMenu: ({ rows }) => screen.call('popUpMenu', { rows, at: state.facts().pointer }),
    setTray: (tray) => mac.setTray(host(), tray),
    registerShortcut: ({ keys }) => shortcuts.register(host(), keys),
    unregisterShortcut: ({ keys }) => shortcuts.unregister(host(), keys),
    readClipboard: () => screen.call('readClipboard'),
    writeClipboard: (clip) => screen.call('writeClipboard', clip),
    readClips: () => screen.call('readClips'),
    writeClips: (clips) => screen.call('writeClips', clips),
    openAddress: ({ address }) => mac.openAddress(address),
    watchRequests: ({ prefix }) => frames.watchHeaders(host(), prefix),
    clearCaches: () => devtools.send('Network.clearBrowserCache', {}, screen.session),
    // Applies the theme to this Jarn's frames first, and then to the screen, whose result is the
    // reply.
    setTheme({ theme }) {
      frames.setTheme(host(), theme)
      return screen.call('setTheme', { theme })
    },
    askPermission: ({ permission }) => permissions.ask(permission),
    setOpenAtLogin: ({ on }) => state.change({ openAtLogin: on }),
    relaunch() {
      // The pid is undefined for a host that has not joined or was forgotten, and then nothing is
      // relaunched.
      const pid = hosts.pidOf(host())
      if (pid !== undefined) mac.jarn.relaunchAfter(pid)
    },
  }
}
