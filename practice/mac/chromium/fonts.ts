import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const INTER = '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2'
/** The names under which pages ask for the Mac's system font. */
const SYSTEM_FAMILIES = ['BlinkMacSystemFont', 'Helvetica Neue', 'system-ui', 'sans-serif', 'sans']

const asInter = (family: string) => `
  <match target="pattern">
    <test name="family" compare="eq" ignore-blanks="true"><string>${family}</string></test>
    <edit name="family" mode="prepend" binding="strong"><string>Inter</string></edit>
  </match>`

/** Writes a fontconfig file that makes Inter the system font, and returns the environment that selects it. */
export function systemFontEnvironment(folder: string): NodeJS.ProcessEnv {
  const fonts = join(folder, 'fonts')
  mkdirSync(fonts, { recursive: true })
  rmSync(join(fonts, 'inter.woff2'), { force: true })
  symlinkSync(fileURLToPath(import.meta.resolve(INTER)), join(fonts, 'inter.woff2'))
  const file = join(folder, 'fonts.conf')
  writeFileSync(
    file,
    `<fontconfig>
  <dir prefix="relative">fonts</dir>${SYSTEM_FAMILIES.map(asInter).join('')}
  <include ignore_missing="yes">/etc/fonts/fonts.conf</include>
</fontconfig>
`,
  )
  return { FONTCONFIG_FILE: file }
}
