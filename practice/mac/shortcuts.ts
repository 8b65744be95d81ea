import type { Peer } from '../../src/platform/chromium/peer.ts'
import type { HostCalls } from '../../src/platform/chromium/protocol.ts'
import { type Chord, parseChord } from './screen/keys.ts'

type Host = Peer<HostCalls>

/** Global shortcuts for Jarn. `changed` receives the chords to withhold from the pages. */
export function createShortcuts(changed: (chords: Chord[]) => void) {
  const registered: { host: Host; keys: string; chord: Chord }[] = []
  const find = (chord: Chord) =>
    registered.find((shortcut) => JSON.stringify(shortcut.chord) === JSON.stringify(chord))
  const tell = () => changed(registered.map(({ chord }) => chord))

  function drop(which: (shortcut: { host: Host; keys: string }) => boolean) {
    const dropped = registered.filter(which)
    for (const shortcut of dropped) registered.splice(registered.indexOf(shortcut), 1)
    // Every tool and helper process disconnects at its end, and most have no shortcuts.
    if (dropped.length > 0) tell()
  }

  return {
    /** Returns false when the text names no keys or they are taken. */
    register(host: Host, keys: string): boolean {
      const chord = parseChord(keys)
      if (!chord || find(chord)) return false
      registered.push({ host, keys, chord })
      tell()
      return true
    },
    unregister: (host: Host, keys: string) => drop((each) => each.host === host && each.keys === keys),
    pressed(chord: Chord) {
      const shortcut = find(chord)
      shortcut?.host.tell('shortcutPressed', { keys: shortcut.keys })
    },
    forget: (host: Host) => drop((each) => each.host === host),
  }
}

export type Shortcuts = ReturnType<typeof createShortcuts>
