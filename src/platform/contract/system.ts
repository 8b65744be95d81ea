/*
 * Checks what the platform offers of the operating system: programs, paths, secrets, the
 * clipboard, keys, notifications and displays. Not every machine has all of these, so a check
 * returns a sentence as the reason to be skipped where something is missing. Programs are tried
 * with the application's own executable running as Node, so no other tool has to be installed. The
 * clipboard belongs to whoever uses the machine, so its content is read first and written back at
 * the end.
 */
import { deepEqual, equal, match, notEqual, rejects, throws } from 'node:assert/strict'
import { once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import type { OperatingSystem, ToolOptions } from '../operating-system.ts'
import type { Check } from './check.ts'

/** Makes Electron's executable run as plain Node. */
const asNode = { ELECTRON_RUN_AS_NODE: '1' }
/**
 * The two environments are merged and not replaced: a caller that adds `EXTRA` must not lose the
 * variable that makes the executable run as Node.
 */
const runScript = (os: OperatingSystem, script: string, options: ToolOptions = {}) =>
  os.run(process.execPath, ['-e', script], { ...options, environment: { ...asNode, ...options.environment } })

/** A PNG of a single pixel. */
const dot = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg=='

export const systemChecks: Check[] = [
  {
    name: 'a program is run to its end',
    async run({ platform: { os } }) {
      // The script appends `EXTRA` to its input, so 'in,' becomes 'in,$(id)'. That the text comes
      // back literally shows that no shell has expanded it. An exit code other than 0 is a result
      // and not a failure, and a program that ended by itself has no `signal` in its result.
      deepEqual(
        await runScript(
          os,
          `process.stdin.on('data', (text) => process.stdout.write(text + process.env.EXTRA))
           process.stdin.on('end', () => { console.error('é'); process.exitCode = 3 })`,
          { input: 'in,', environment: { EXTRA: '$(id)' } },
        ),
        { code: 3, stdout: 'in,$(id)', stderr: 'é\n' },
      )
      // The program closes its input while a million characters are still on their way. The broken
      // pipe must not fail the run.
      deepEqual(await runScript(os, `process.stdin.destroy()`, { input: 'x'.repeat(1_000_000) }), {
        code: 0,
        stdout: '',
        stderr: '',
      })
      // Windows has no such signals to report.
      if (process.platform !== 'win32') {
        const { code, signal } = await runScript(os, `process.kill(process.pid, 'SIGKILL')`)
        // A program ended by a signal has no exit code, so `code` is null.
        deepEqual([code, signal], [null, 'SIGKILL'])
      }
      // Never ends by itself, so only a limit can stop it.
      const endless = `setInterval(() => process.stdout.write('x'.repeat(1000)))`
      // Ten writes of 1000 bytes reach the limit, and the output after that breaks it.
      await rejects(runScript(os, endless, { maxBytes: 10_000 }), {
        code: 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER',
      })
      await rejects(runScript(os, endless, { timeoutMs: 300 }), { code: 'ETIMEDOUT' })
      await rejects(os.run(os.path.join(os.homeFolder, 'no such program'), []), { code: 'ENOENT' })
      equal(os.temporaryRoots.length > 0, true)
      // The separator is added so that only whole folder names match: /tmp contains /tmp/a but not
      // /tmpfiles.
      equal(
        os.temporaryRoots.some((root) => os.homeFolder.startsWith(root + os.path.sep)),
        false,
      )
    },
  },
  {
    name: 'a program can be started and left to its caller',
    async run({ platform: { os } }) {
      // The caller gives the whole environment here, so the present one is spread in. With `-e`
      // there is no script file, which makes '7' the argument at index 1.
      const child = os.spawn(process.execPath, ['-e', 'process.exitCode = Number(process.argv[1])', '7'], {
        env: { ...process.env, ...asNode },
      })
      deepEqual(await once(child, 'exit'), [7, null])
    },
  },
  {
    name: "paths follow the system's rules",
    async run({ platform: { os, application } }) {
      equal(os.path.join('a', '..', 'b', 'c'), os.name === 'win32' ? 'b\\c' : 'b/c')
      for (const path of [os.homeFolder, ...Object.values(application.paths)]) {
        equal(os.path.isAbsolute(path), true, path)
      }
      match(os.version, /^\d+\./)
      // Language tags start with two or three small letters, as in 'en-GB' or 'de'.
      for (const language of os.languages()) match(language, /^[a-z]{2,3}\b/)
    },
  },
  {
    name: 'secrets are sealed and come back',
    async run({ platform: { secrets } }) {
      if (!secrets.available()) return 'this machine has no secure storage'
      const text = 'a secret: “é😀”'
      const sealed = secrets.seal(text)
      // The plain word must not be readable in the sealed bytes.
      equal(Buffer.from(sealed).includes('secret'), false)
      // Unsealed from a copy in a plain byte array, as bytes read back from a file would be.
      equal(secrets.unseal(new Uint8Array(sealed)), text)
      // Foreign bytes must throw, so that a caller can't take them for a secret.
      throws(() => secrets.unseal(new TextEncoder().encode('never sealed')))
      return undefined
    },
  },
  {
    name: 'what is copied goes to the clipboard and back',
    async run({ platform: { clipboard, images } }) {
      // `lossy` only describes the reading and is no content to write back, so it is taken out.
      const { lossy: _, ...before } = await clipboard.read()
      try {
        await clipboard.writeText('two\nlines “é😀”')
        equal(await clipboard.readText(), 'two\nlines “é😀”')

        const rtf = '{\\rtf1 {\\b bold}}'
        await clipboard.write({ text: 'bold', html: '<b>bold</b>', rtf })
        const { text, html, rtf: rich, files } = await clipboard.read()
        // The forms written together are all there, and `files` is undefined because none were
        // copied.
        deepEqual([text, rich, files], ['bold', rtf, undefined])
        // Only searched for, since a system may wrap copied HTML in markup of its own.
        match(html!, /<b>bold<\/b>/)

        await clipboard.write({ image: Buffer.from(dot, 'base64') })
        const picture = await clipboard.read()
        // The new content replaces the old as a whole: the text from before is gone once the
        // picture is there.
        deepEqual([picture.text, images.fromPng(picture.image!)?.width], [undefined, 1])

        // Writing nothing empties the clipboard, and reading it then gives an object without any
        // fields.
        await clipboard.write({})
        deepEqual(await clipboard.read(), {})
      } finally {
        await clipboard.write(before)
      }
    },
  },
  {
    name: 'copied files go to the clipboard and back',
    async run({ platform: { application, clipboard } }) {
      const { lossy: _, ...before } = await clipboard.read()
      const files = [application.paths.application, application.paths.userData]
      try {
        await clipboard.write({ files })
        deepEqual((await clipboard.read()).files, files)
      } catch (error) {
        // ENOENT means here that the program for copying files is missing, which skips the check.
        // Other errors, a failed comparison included, are passed on.
        if ((error as NodeJS.ErrnoException).code === 'ENOENT')
          return "the system's tool for this is not installed"
        throw error
      } finally {
        await clipboard.write(before)
      }
      return undefined
    },
  },
  {
    name: 'keys are held until they are given back',
    async run({ platform: { shortcuts } }) {
      const keys = 'Control+Alt+Shift+F9'
      // Registering gives false when the keys are taken. That depends on what else is running, so
      // it skips the check.
      if (!shortcuts.register(keys, () => {})) return `another application holds ${keys}`
      equal(shortcuts.isRegistered(keys), true)
      shortcuts.unregister(keys)
      equal(shortcuts.isRegistered(keys), false)
      return undefined
    },
  },
  {
    name: 'a notification is posted without opening a window or reporting a click',
    async run({ platform: { notifications, windows } }) {
      const before = windows.all().length
      let clicks = 0
      const posted = await notifications.show({
        title: 'Jarn',
        body: 'A test: “é😀”',
        onClick: () => clicks++,
      })
      if (!posted) return 'this machine has no notifications'
      // Leaves time for a window or a click that would come late.
      await sleep(100)
      deepEqual([windows.all().length, clicks], [before, 0])
      return undefined
    },
  },
  {
    name: 'the displays are known',
    async run({ platform: { screen } }) {
      const primary = screen.primaryDisplay()
      // The primary display is in the list exactly once.
      equal(screen.displays().filter(({ id }) => id === primary.id).length, 1)
      const { bounds, workArea } = primary
      // The work area is what bars and docks leave free, so it lies within the bounds. With a bar
      // 40 high at the bottom of a display 1080 high, it ends at 1040. Both edges are compared, as
      // a display may start at any position.
      equal(workArea.x >= bounds.x && workArea.y >= bounds.y, true)
      equal(workArea.x + workArea.width <= bounds.x + bounds.width, true)
      equal(workArea.y + workArea.height <= bounds.y + bounds.height, true)
      // One pixel inside the corner, so that the point clearly belongs to this display and not to
      // a neighbour at its edge.
      deepEqual(screen.displayNearest({ x: bounds.x + 1, y: bounds.y + 1 }), primary)
      notEqual(screen.displayNearest(screen.pointer()), undefined)
    },
  },
]
