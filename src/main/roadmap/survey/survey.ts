import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { ProjectSurvey } from '../../../shared/backend/protocol/roadmap.ts'
import type { GitSince } from '../../../shared/ipc/project-git.ts'
import { redactSecretShapes } from '../../../shared/redaction/scrub/shapes.ts'
import { asObject } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { listOf } from '../../../shared/util/present.ts'
import { projectSecretMask } from '../../projects/files/project-secrets.ts'
import { analyticsProvidersFromSignals } from '../../projects/signals/analytics.ts'
import { filesIn } from '../../projects/signals/repository-signals.ts'
import { readText } from '../../storage/read-files.ts'
import { isManifest, readManifest } from './packages.ts'

const LEVELS = 7
const PATH_CHARS = 400
const MANIFESTS_MAX = 16
const MANIFEST_BYTES = 256_000
const README_CHARS = 4000
/** More than is sent, so that no key is cut in two before it is masked. */
const README_BYTES = 8000
const DESCRIPTION_CHARS = 500
const PACKAGES_MAX = 1000
const SCRIPTS_MAX = 200
const SITES_MAX = 5

interface SurveyDeps {
  os: Pick<OperatingSystem, 'name' | 'path' | 'homeFolder'>
  readChanges(folder: string): Promise<GitSince>
  /** The web pages that belong to the project. */
  readLinks(folder: string): Promise<readonly { service: string; url: string }[]>
}

const textsOf = (value: unknown): string[] => listOf(value).filter((each) => typeof each === 'string')
const levelOf = (path: string) => path.split('/').length

/** Returns the function that reads what the files of a project show. `signals` are those of `jarn:projects:signals`. */
export const createSurvey =
  ({ os, readChanges, readLinks }: SurveyDeps) =>
  async (folder: string, signals: unknown): Promise<ProjectSurvey> => {
    const files = (await filesIn(os, folder, LEVELS)).filter((path) => path.length <= PATH_CHARS)
    const read = async (path: string, bytes: number) =>
      (await readText(os.path.join(folder, ...path.split('/')), bytes)) ?? ''
    const nearest = files.filter(isManifest).sort((a, b) => levelOf(a) - levelOf(b))
    const readmePath = files.find((path) => /^readme(?:\.\w+)?$/i.test(path))
    const [manifests, readme, git, links] = await Promise.all([
      Promise.all(
        nearest
          .slice(0, MANIFESTS_MAX)
          .map(async (path) => readManifest(path, await read(path, MANIFEST_BYTES))),
      ),
      readmePath ? read(readmePath, README_BYTES) : '',
      readChanges(folder),
      readLinks(folder),
    ])
    const maskOwn = projectSecretMask(folder)
    const mask = (text: string) => redactSecretShapes(maskOwn(text))
    const { analytics_signals, live_url } = asObject(signals) ?? {}
    const linkTo = (...services: string[]) =>
      links.filter(({ service }) => services.includes(service)).map(({ url }) => url)
    const [repository] = linkTo('GitHub', 'GitLab')
    // A README also names the sites of other projects.
    const name = os.path.basename(folder).toLowerCase()
    const ownSites = linkTo('Live site').filter((url) => URL.parse(url)?.hostname.startsWith(name))
    const sites = [live_url, ...manifests.map(({ homepage }) => homepage), ...ownSites]
    return {
      folder,
      commit: git.head,
      branch: git.branch,
      ...(repository && { repository }),
      ...(git.hasRemote && { hasRemote: true }),
      files,
      packages: [...new Set(manifests.flatMap(({ packages }) => packages))].slice(0, PACKAGES_MAX),
      scripts: [...new Set(manifests.flatMap(({ scripts }) => scripts))].slice(0, SCRIPTS_MAX),
      analytics: analyticsProvidersFromSignals(textsOf(analytics_signals)),
      isLibrary: manifests.some(({ isLibrary }) => isLibrary),
      description: oneLine(
        mask(manifests.find(({ description }) => description)?.description ?? ''),
        DESCRIPTION_CHARS,
      ),
      readme: mask(readme).slice(0, README_CHARS),
      sites: [
        ...new Set(textsOf(sites).filter((site) => /^https?:/i.test(site) && URL.canParse(site))),
      ].slice(0, SITES_MAX),
    }
  }
