import { win32 } from 'node:path'

const PROGRAMS = 'appinstaller appx appxbundle com exe msi msix msixbundle msp pif scr'.split(' ')
/** Scripts, and files that start something else or change the system as soon as they are opened. */
const RUN_BY_OTHERS =
  'application appref-ms bat chm cmd cpl diagcab gadget hta inf jar js jse lnk msc ps1 psd1 psm1 py pyc pyw pyz reg scf sct settingcontent-ms shb shs url vb vbe vbs vsto website workflow ws wsc wsf wsh xll'.split(
    ' ',
  )

/** What Windows may go by: it takes no notice of dots and blanks at the end, and a stream has a name of its own. */
const endingsOf = (path: string) =>
  win32
    .basename(path)
    .split(':')
    .map((name) => /\.([^.]*)$/.exec(name.replace(/[\s.]+$/, ''))?.[1] ?? '')
    .map((ending) => ending.toLowerCase())

export const isProgramFile = (path: string): boolean =>
  endingsOf(path).some((ending) => PROGRAMS.includes(ending))

/** Whether a file does something by itself when it is opened, instead of being shown. */
export const runsOnOpen = (path: string): boolean =>
  isProgramFile(path) || endingsOf(path).some((ending) => RUN_BY_OTHERS.includes(ending))
