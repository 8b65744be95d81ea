import { createHash } from 'node:crypto'
import { readdir, readFile, stat, writeFile } from 'node:fs/promises'
import { basename, join, relative } from 'node:path'

export interface CodeSignature {
  identifier: string
  /** Over the file, or over every file of a bundle with its name. */
  digest: string
}

const signatureFile = (path: string) => `${path.replace(/\/+$/, '')}.signature`

async function digestOf(path: string): Promise<string> {
  const hash = createHash('sha256')
  if (!(await stat(path)).isDirectory()) return hash.update(await readFile(path)).digest('hex')
  const entries = await readdir(path, { recursive: true, withFileTypes: true })
  const files = entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name))
  for (const file of files.sort()) {
    const content = await readFile(file)
    hash.update(`${relative(path, file)}\0${content.length}\0`).update(content)
  }
  return hash.digest('hex')
}

/** Writes the practice signature of a program or bundle beside it. */
export async function sign(path: string): Promise<void> {
  const signature: CodeSignature = { identifier: basename(path), digest: await digestOf(path) }
  await writeFile(signatureFile(path), `${JSON.stringify(signature, null, 2)}\n`)
}

/** The signature as it was written; null when the code was never signed. */
export async function readSignature(path: string): Promise<CodeSignature | null> {
  const text = await readFile(signatureFile(path), 'utf8').catch(() => null)
  return text === null ? null : JSON.parse(text)
}

/** Whether the code is still what was signed. */
export async function isIntact(path: string, signature: CodeSignature): Promise<boolean> {
  return (await digestOf(path)) === signature.digest
}

// node practice/mac/helper/code-signature.ts PATH signs it anew.
if (import.meta.main) await sign(process.argv[2] ?? '')
