import { browser } from './browser/app.ts'
import { calculator } from './calculator.ts'
import { chat } from './chat.ts'
import { filesApp } from './files.ts'
import { music } from './music.ts'
import { notesApp } from './notes.ts'
import type { PracticeApp } from './practice-app.ts'
import { settings } from './settings.ts'
import { terminal } from './terminal.ts'

/** In the order of the dock. */
export const practiceApps: PracticeApp[] = [
  filesApp,
  browser,
  notesApp,
  chat,
  calculator,
  terminal,
  music,
  settings,
]
