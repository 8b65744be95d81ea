import { mkdirSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'

const STYLES = ['400Regular', '400Regular_Italic', '500Medium', '600SemiBold', '700Bold']
/** The names under which pages ask for the Mac's system font. */
const SYSTEM_FAMILIES = ['BlinkMacSystemFont', 'Helvetica Neue', 'system-ui', 'sans-serif', 'sans']

const asInter = (family: string) => `<match target="pattern">
  <test name="family" ignore-blanks="true"><string>${family}</string></test>
  <edit name="family" mode="prepend" binding="strong"><string>Inter</string></edit>
</match>`

/** Writes a fontconfig file that makes Inter the system font, and returns the variable that selects the file. */
export function systemFontEnvironment(folder: string): NodeJS.ProcessEnv {
  const inter = dirname(createRequire(import.meta.url).resolve('@expo-google-fonts/inter/package.json'))
  const escaped = inter.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
  const lines = [
    '<fontconfig>',
    ...STYLES.map((style) => `<dir>${join(escaped, style)}</dir>`),
    ...SYSTEM_FAMILIES.map(asInter),
    '<include ignore_missing="yes">/etc/fonts/fonts.conf</include>',
    // Like a Mac: no hinting, and no colour fringes.
    '<match target="font">',
    '  <edit name="hinting" mode="assign"><bool>false</bool></edit>',
    '  <edit name="rgba" mode="assign"><const>none</const></edit>',
    '</match>',
    '</fontconfig>',
  ]
  const file = join(folder, 'fonts.conf')
  mkdirSync(folder, { recursive: true })
  writeFileSync(file, `${lines.join('\n')}\n`)
  return { FONTCONFIG_FILE: file }
}
