type CopyPlatform = 'darwin' | 'win32'

export const copyPlatform = (platform: string | undefined): CopyPlatform =>
  platform === 'win32' ? 'win32' : 'darwin'

export const machineNoun = (platform: string | undefined) => (platform === 'win32' ? 'PC' : 'Mac')

/** "Your Mac mini" and "your Mac Studio" name a product, so they don't match. */
const OWN_MACHINE = /\b((?:[Tt]his|[Yy]our)(?: other)?) Mac(s?)\b(?! (?:mini\b|[A-Z]))/g

/** Rewords "this Mac", "your other Macs" and the like for Windows. */
export function localizeOwnLine(text: string, platform: string | undefined): string {
  return platform === 'win32' ? text.replace(OWN_MACHINE, '$1 PC$2') : text
}

/** Rewords every mention of the Mac, its system and its notch for Windows. */
export function localizeMachineCopy(text: string, platform: string | undefined): string {
  if (platform !== 'win32') return text
  return text
    .replace(/\bmacOS\b/g, 'Windows')
    .replace(/\bMac(s?)\b/g, 'PC$1')
    .replace(/\bnotches\b/g, 'islands')
    .replace(/\bnotch\b/g, 'island')
    .replace(/\bNotch\b/g, 'Island')
    .replace(/\s*—\s*/g, ', ')
}
