import { type ChildProcess, spawn } from 'node:child_process'
import { readFileSync, rmSync, writeFileSync } from 'node:fs'

/** A coding agent at work, whose first lines have scrolled away. */
const WORKING = '✻ Baking… (3s · esc to interrupt)'

interface Tab {
  shell: ChildProcess
  screen: string
  typed: string
  done: string
}

/**
 * The PowerShell tabs that Jarn opens, since Wine has no PowerShell. Each shows a coding agent at work until "/exit" is typed
 * into it.
 */
export function createShellTabs() {
  const tabs = new Map<string, Tab>()

  return {
    /** Runs what "cmd.exe" was given: it opens a tab for an encoded script. */
    open(args: string[]): void {
      const start = Buffer.from(args.at(-1) ?? '', 'base64').toString('utf16le')
      const file = /'([^']+\.script)'/.exec(start)![1]!
      const script = readFileSync(file, 'utf8')
      rmSync(file)
      const fileOf = (ending: string) => new RegExp(`'([^']+\\.${ending})'`).exec(script)![1]!
      // Jarn looks whether the shell's process still runs.
      const shell = spawn('sleep', ['infinity'], { stdio: 'ignore' })
      const pid = String(shell.pid)
      tabs.set(pid, { shell, screen: WORKING, typed: '', done: fileOf('done') })
      writeFileSync(fileOf('pid'), pid)
    },

    /** Answers the helper's command "console", which a console of Wine's would answer otherwise. */
    console([word, pid = '']: string[], input: string): string {
      const tab = tabs.get(pid)
      if (!tab) return JSON.stringify({ ok: false, error: 'no-console' })
      if (word === 'write') {
        const { text = '', enter = false } = JSON.parse(input)
        tab.typed += text
        if (enter && tab.typed === '/exit') {
          tab.screen = 'PS C:\\> '
          writeFileSync(tab.done, '0')
        }
        if (enter) tab.typed = ''
      }
      return JSON.stringify({ ok: true, ...(word === 'read' && { text: tab.screen }) })
    },

    close(): void {
      for (const { shell } of tabs.values()) shell.kill()
    },
  }
}
