import { win32 } from 'node:path'

const PROGRAMS = 'appinstaller appx appxbundle com exe msi msix msixbundle msp pif scr'.split(' ')
/** Scripts, and files that start something else or change the system as soon as they are opened. */
const RUN_BY_OTHERS =
  'application appref-ms bat chm cmd cpl diagcab gadget hta inf jar js jse lnk msc ps1 psd1 psm1 py pyc pyw pyz reg scf sct settingcontent-ms shb shs url vb vbe vbs vsto website workflow ws wsc wsf wsh xll'.split(
    ' ',
  )

/** Windows ignores trailing dots and spaces, and an alternate data stream has its own name. */
const endingsOf = (path: string) =>
  win32
    .basename(path)
    .split(':')
    .map((name) => /\.([^.]*)$/.exec(name.replace(/[\s.]+$/, ''))?.[1] ?? '')
    .map((ending) => ending.toLowerCase())

export const isProgramFile = (path: string): boolean =>
  endingsOf(path).some((ending) => PROGRAMS.includes(ending))

/** Whether opening the file executes it instead of displaying it. */
export const runsOnOpen = (path: string): boolean =>
  isProgramFile(path) || endingsOf(path).some((ending) => RUN_BY_OTHERS.includes(ending))
