import { createContext, runInContext } from 'node:vm'
import type { PermissionId, PermissionWord } from '../../../../src/platform/chromium/protocol.ts'
import type { MacForTools } from '../deps.ts'
import { createContactsFramework } from './contacts-framework.ts'
import { createEventKit } from './event-kit.ts'
import { createMailApp } from './mail-app.ts'
import { createMapKit } from './map-kit.ts'
import { createMusicApp } from './music-app.ts'
import { createNotesApp } from './notes-app.ts'
import {
  componentsOf,
  dateOf,
  isNil,
  localText,
  objectOf,
  secondsOf,
  textOf,
  unwrapped,
  wrapped,
} from './objective-c.ts'
import { type OwnRows, readOwnData } from './own-data.ts'

/** What the frameworks and apps of one script see of the Mac. */
export interface ScriptMac {
  /** The path of the home folder. */
  home: string
  rows: OwnRows
  /** The number before the point: 15. */
  systemVersion: number
  permission(id: PermissionId): PermissionWord
  /** Returns the person's answer. The script ends here until they have given it, and then runs again. */
  ask(id: PermissionId): PermissionWord
  /** Calls back while the script runs the run loop. */
  later(callback: () => void): void
  /** Does this once the script has ended. */
  change(apply: () => Promise<unknown>): void
  /** Gives a command of an app's menu once the script has ended. */
  command(app: string, ...path: string[]): void
}

const APPS: Record<string, (mac: ScriptMac) => object> = {
  Notes: createNotesApp,
  Mail: createMailApp,
  Music: createMusicApp,
}

/**
 * Runs a script in JavaScript for Automation on stand-ins of the frameworks and apps that Jarn's own scripts use, and
 * returns what it prints. Throws the script's error.
 */
export async function runAutomationScript(mac: MacForTools, source: string, args: string[]): Promise<string> {
  const before = mac.state().permissions
  const answers = new Map<PermissionId, PermissionWord>()
  for (;;) {
    const rows = await readOwnData(mac)
    const changes: (() => Promise<unknown>)[] = []
    const callbacks: (() => void)[] = []
    const now = { ...before }
    let waitsFor: PermissionId | undefined
    const world: ScriptMac = {
      home: mac.home,
      rows,
      systemVersion: Number.parseInt(mac.state().systemVersion, 10),
      permission: (id) => now[id],
      ask(id) {
        if (now[id] !== 'not-determined') return now[id]
        const answer = answers.get(id)
        if (!answer) {
          waitsFor ??= id
          throw new Error('The person has not answered yet.')
        }
        now[id] = answer
        return answer
      },
      later: (callback) => void callbacks.push(callback),
      change: (apply) => void changes.push(apply),
      command: (app, ...path) =>
        void changes.push(() => mac.screen.call('runCommand', { app, path, behind: true })),
    }
    const output = runOnce(source, args, world, callbacks)
    if (waitsFor) {
      answers.set(waitsFor, await mac.askPermission(waitsFor))
      continue
    }
    if (output instanceof Error) throw output
    for (const apply of changes) await apply()
    return output
  }
}

/** Returns the script's error in place of its output. */
function runOnce(source: string, args: string[], mac: ScriptMac, callbacks: (() => void)[]): string | Error {
  const frameworks: Record<string, Record<string, object>> = {
    EventKit: createEventKit(mac),
    Contacts: createContactsFramework(mac),
    MapKit: createMapKit(mac),
    AppKit: {
      NSWorkspace: objectOf('NSWorkspace', {
        // Scripts ask only for Spotify, which isn't there.
        sharedWorkspace: () =>
          objectOf('NSWorkspace', { URLForApplicationWithBundleIdentifier: (_id: string) => null }),
      }),
    },
  }
  const classes: Record<string, object> = {
    NSDate: objectOf('NSDate', {
      date: () => new Date(),
      dateWithTimeIntervalSince1970: (seconds: number) => dateOf(Number(seconds)),
      dateWithTimeIntervalSinceNow: (seconds: number) => dateOf(Date.now() / 1000 + Number(seconds)),
    }),
    NSCalendar: objectOf('NSCalendar', {
      // The user's own calendar may count other years, such as the Buddhist one.
      calendarWithIdentifier: (name: string) =>
        name === 'gregorian' &&
        objectOf('NSCalendar', {
          // The units of hours and minutes are above those of days.
          componentsFromDate: (units: number, date: object) =>
            componentsOf(localText(secondsOf(date)).slice(0, Number(units) > 28 ? 19 : 10)),
          dateFromComponents: (components: object) => new Date(textOf(components)),
        }),
    }),
    NSRunLoop: objectOf('NSRunLoop', {
      currentRunLoop: () =>
        objectOf('NSRunLoop', {
          runUntilDate(_until: object) {
            if (callbacks.length === 0) throw new Error('The run loop has nothing to wait for.')
            for (const callback of callbacks.splice(0)) callback()
          },
        }),
    }),
  }
  const $ = new Proxy(wrapped, {
    apply: (_target, _this, [value]) => wrapped(value),
    get(_, name) {
      const known = typeof name === 'string' && Object.hasOwn(classes, name) ? classes[name] : undefined
      if (!known) throw new ReferenceError(`$.${String(name)} is unknown: import its framework first`)
      return known
    },
  })
  const context = createContext({
    $,
    ObjC: {
      import(name: string) {
        if (!Object.hasOwn(frameworks, name)) throw new Error(`There is no framework ${name}.`)
        Object.assign(classes, frameworks[name])
      },
      unwrap: unwrapped,
    },
    Application(name: string) {
      const create = Object.hasOwn(APPS, name) ? APPS[name] : undefined
      if (!create) throw new Error(`Application can't be found. (-2700)`)
      return create(mac)
    },
    delay() {},
  })
  try {
    runInContext(source, context)
    context.argv = args
    const printed = unwrapped(runInContext('run(argv)', context))
    return isNil(printed) ? '' : String(printed)
  } catch (error) {
    return error instanceof Error ? error : new Error(String((error as Error).message ?? error))
  }
}
