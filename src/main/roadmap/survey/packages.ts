import { parse as parseToml } from 'smol-toml'
import { attempt } from '../../../shared/util/attempt.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { listOf } from '../../../shared/util/present.ts'

export interface Manifest {
  packages: string[]
  scripts: string[]
  /** It installs a command, or other projects can use its code. */
  isLibrary: boolean
  description: string
  homepage: string
}

const keysOf = (value: unknown) => Object.keys(asObject(value) ?? {})
const textOf = (value: unknown) => (typeof value === 'string' ? value : '')
const allOf = (text: string, pattern: RegExp) => [...text.matchAll(pattern)].map(([, name]) => name!)
const PYTHON_NAME = /^\s*([A-Za-z][\w.-]*)/
const pythonNames = (requirements: readonly unknown[]) =>
  requirements.flatMap((line) => PYTHON_NAME.exec(textOf(line))?.[1]?.toLowerCase() ?? [])

function packageJson(text: string): Partial<Manifest> {
  const manifest = asObject(parseJson(text)) ?? {}
  return {
    packages: [...keysOf(manifest.dependencies), ...keysOf(manifest.devDependencies)],
    scripts: keysOf(manifest.scripts),
    isLibrary: Boolean(manifest.bin || manifest.exports || manifest.types),
    description: textOf(manifest.description),
    homepage: textOf(manifest.homepage),
  }
}

function pyproject(text: string): Partial<Manifest> {
  const { project, tool, ...rest } = asObject(attempt(() => parseToml(text))) ?? {}
  const { dependencies, scripts, description, ...declared } = asObject(project) ?? {}
  const poetry = asObject(asObject(tool)?.poetry) ?? {}
  const groups = [declared['optional-dependencies'], rest['dependency-groups']]
  return {
    packages: [
      ...pythonNames([
        ...listOf(dependencies),
        ...groups.flatMap((group) => Object.values(asObject(group) ?? {}).flatMap(listOf)),
      ]),
      ...[poetry.dependencies, poetry['dev-dependencies']].flatMap(keysOf),
      ...Object.values(asObject(poetry.group) ?? {}).flatMap((group) =>
        keysOf(asObject(group)?.dependencies),
      ),
    ].filter((name) => name !== 'python'),
    isLibrary: Boolean(scripts || poetry.scripts),
    description: textOf(description) || textOf(poetry.description),
  }
}

function cargo(text: string): Partial<Manifest> {
  const manifest = asObject(attempt(() => parseToml(text))) ?? {}
  return {
    packages: [manifest.dependencies, manifest['dev-dependencies']].flatMap(keysOf),
    description: textOf(asObject(manifest.package)?.description),
  }
}

/** The files that list a project's packages, by their names. */
const READERS: [file: RegExp, read: (text: string) => Partial<Manifest>][] = [
  [/^package\.json$/, packageJson],
  [/^pyproject\.toml$/, pyproject],
  [/^requirements[\w.-]*\.txt$/, (text) => ({ packages: pythonNames(text.split('\n')) })],
  [/^Cargo\.toml$/, cargo],
  [/^go\.mod$/, (text) => ({ packages: allOf(text, /^\s*(?:require\s+)?([\w.-]+\.\w+\/\S+) v/gm) })],
  [/^Gemfile$/, (text) => ({ packages: allOf(text, /^\s*gem ['"]([^'"]+)/gm) })],
  [/^Podfile$/, (text) => ({ packages: allOf(text, /^\s*pod ['"]([^'"]+)/gm) })],
  [
    /^(?:Package\.(?:swift|resolved)|project\.pbxproj)$/,
    (text) => ({ packages: allOf(text, /"?https:\/\/[^"\s]+\/([\w.-]+?)(?:\.git)?"/g) }),
  ],
]

export const isManifest = (path: string): boolean =>
  READERS.some(([file]) => file.test(path.split('/').at(-1)!))

export function readManifest(path: string, text: string): Manifest {
  const name = path.split('/').at(-1)!
  const read = READERS.find(([file]) => file.test(name))?.[1]
  return { packages: [], scripts: [], isLibrary: false, description: '', homepage: '', ...read?.(text) }
}
