import { basename, extname } from 'node:path'
import type { ImportStatement } from './import-statement.ts'

/** The compiler would refuse a call with arguments, or a component with properties. */
const ANY_ARGUMENTS = '..._given: any[]'
const CODE = /^\.(?:[cm]?[jt]s|[jt]sx)$/i

/** "./my-widget.js" gives "Mywidget". */
function functionName(file: string): string {
  const name = basename(file, extname(file)).replace(/[^\w$]/g, '') || 'Placeholder'
  return /^[A-Za-z_$]/.test(name) ? name.charAt(0).toUpperCase() + name.slice(1) : `M${name}`
}

/** What a missing file must hold so that its import works. Null for a kind of file that can't be made up. */
export function stubModule(file: string, importer: string, statement: ImportStatement): string | null {
  const reason = `Jarn added this file because ${importer} imports it and it was missing.`
  const extension = extname(file)
  if (/^\.css$/i.test(extension)) return `/* ${reason} */\n`
  if (/^\.json$/i.test(extension)) return '{}\n'
  if (!CODE.test(extension)) return null
  const isTyped = /^\.[cm]?tsx?$/i.test(extension)
  const { wantsDefault, named, types } = statement
  const functionOf = (head: string) =>
    `${head}(${isTyped ? ANY_ARGUMENTS : ''})${isTyped ? ': any' : ''} {\n  return ''\n}\n`
  const exported = [
    ...(wantsDefault ? [functionOf(`export default function ${functionName(file)}`)] : []),
    ...named.map((name) =>
      isTyped && types.includes(name) ? `export type ${name} = any\n` : functionOf(`export function ${name}`),
    ),
  ]
  return [
    `// ${reason}`,
    '// It is a placeholder so the site builds again. Replace it with the real code when you have it.',
    exported.join('') || 'export {}\n',
  ].join('\n')
}
