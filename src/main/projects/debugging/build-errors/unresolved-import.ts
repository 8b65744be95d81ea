import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import type { BuildError } from './build-error.ts'
import { locationNear } from './location.ts'

/** Each gives what could not be found, and in some tools the file that imports it. */
const FORMS = [
  // Vite, Rollup, Rolldown and esbuild
  /\b[Cc]ould not resolve (["'])(?<name>.+?)\1(?: (?:from|in) (["']?)(?<importer>[^"'\s]+)\3)?/,
  /\b[Ff]ailed to resolve import (["'])(?<name>.+?)\1 from (["'])(?<importer>.+?)\3/,
  // webpack and Next.js. What follows "in" is a folder.
  /\bCan't resolve (["'])(?<name>.+?)\1/,
  // TypeScript and Node.js
  /^(?<importer>[^\s(:]+)(?:\(\d+,\d+\)|:\d+:\d+)(?: -|:) error TS2307: Cannot find module (["'])(?<name>.+?)\2/,
  /\bCannot find (?:module|package) (["'])(?<name>.+?)\1(?: imported from (?<importer>\S+))?/,
  // Python
  /\bNo module named (["'])(?<name>.+?)\1/,
  // Rust
  /\bunresolved import (`)(?<name>[^`:]+)/,
  // Go
  /\bno required module provides package (?<name>[^\s;]+)/,
]

/** Whether an import names a file of the project, and not a package. */
const namesFile = (name: string): boolean => /^(?:\.{1,2}$|\.{0,2}[\\/]|[A-Za-z]:[\\/]|[@~]\/)/.test(name)

const messageOfFile = (importer: string | undefined, name: string) =>
  importer
    ? `${importer} imports ${name}, but that file does not exist`
    : `The file ${name} is imported but does not exist`

/** The error of a line that reports an import which could not be resolved. */
export function unresolvedImport(lines: readonly string[], index: number): BuildError | null {
  const found = FORMS.map((form) => form.exec(lines[index]!)?.groups).find(Boolean)
  const name = found?.name
  if (!name) return null
  if (!namesFile(name))
    return { kind: 'missing-module', message: `Missing package "${name}"`, specifier: name }
  const place = locationNear(lines, index)
  const importer = trimEndChars(found.importer?.replace(/^\.\//, '') ?? '', '.,;)') || place?.file
  // The place belongs to the error only when it is in the importing file.
  const { line, column } = importer && importer === place?.file ? place : {}
  return {
    kind: 'missing-file',
    message: messageOfFile(importer, name),
    specifier: name,
    ...(importer && { file: importer }),
    ...(line !== undefined && { line }),
    ...(column !== undefined && { column }),
  }
}
