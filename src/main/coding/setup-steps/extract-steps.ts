import type { CodingAgent } from '../../../shared/coding/live-work.ts'
import {
  SETUP_STEP_RISKS,
  type SetupStep,
  type SetupStepRisk,
  type SetupStepsRequest,
} from '../../../shared/coding/setup-steps.ts'
import { maskSecrets } from '../../../shared/redaction/scrub/shapes.ts'
import { asObject, type JsonObject, textOr } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import type { CallAsUser } from '../../backend/call-as-user.ts'
import { judgeVariables } from '../../safety/commands/tools/variables.ts'

const STEPS_MAX = 12
const URL_CHARS = 2048
const TIMEOUT_MS = 30_000
const REDACTED = '[redacted]'

/** Keys that a page may show, but that tell whose project it is. */
const PROJECT_KEY = /(?<![\w-])(?:pk_(?:live|test)_\w{6,}|re_\w{16,}|phc_\w{16,})/g
/** A password may hold an @ sign itself. */
const LINK_LOGIN = /(:\/\/)[^\s/?#"'<>]+(?=@)/g
const SECRET_SETTING =
  /\b([A-Z\d_]*(?:SECRET|TOKEN|PASSWORD|PRIVATE_KEY|API_KEY|SERVICE_ROLE)[A-Z\d_]*[ \t]*=[ \t]*)(?:"[^"\n]{4,}"|'[^'\n]{4,}'|(?!\[redacted\])[^\s"']{4,})/g

/** The text without keys, passwords and tokens. */
export const withoutSecrets = (text: string): string =>
  maskSecrets(
    text.replace(LINK_LOGIN, `$1${REDACTED}`).replace(SECRET_SETTING, `$1${REDACTED}`),
    REDACTED,
  ).replace(PROJECT_KEY, REDACTED)

function addressOf(value: unknown): string | undefined {
  const url = typeof value === 'string' ? URL.parse(value) : null
  return url?.protocol === 'https:' && !url.username && !url.password && url.href.length <= URL_CHARS
    ? url.href
    : undefined
}

/** Anything unknown asks the user first. */
function riskOf(value: unknown): SetupStepRisk {
  if (value === 'none') return value
  return SETUP_STEP_RISKS.find((risk) => risk === value) ?? 'unknown'
}

/** Variables such as NODE_OPTIONS, whose value starts programs wherever the project's ".env" is loaded. */
const STARTS_PROGRAMS = /(?:OPT|OPTS|OPTIONS|COMMAND|STARTUP|PAGER|EDITOR)$/i
const isOfProject = (name: string) =>
  !STARTS_PROGRAMS.test(name) && judgeVariables([[name, 'value']], { project: true }).verdict === 'allow'

function producedBy(value: unknown): SetupStep['produces'] {
  const { name, secret } = asObject(value) ?? {}
  const plain = textOr(name, '').trim()
  return /^[A-Za-z_]\w{0,99}$/.test(plain) && isOfProject(plain)
    ? { name: plain, secret: secret !== false }
    : undefined
}

function readStep(item: JsonObject): Omit<SetupStep, 'id'> | [] {
  const textOf = (key: string, max: number) => textOr(item[key], '').trim().slice(0, max)
  const [service, action] = [textOf('service', 60), textOf('action', 200)]
  if (!service || !action) return []
  const label = textOr(item.label, '').trim()
  const url = addressOf(item.url)
  const produces = producedBy(item.produces)
  const doable = item.doable === true
  const reason = doable ? '' : textOf('why_not', 160)
  return {
    service,
    action,
    doable,
    risk: riskOf(item.risk),
    ...(label && label.length <= 60 && label.split(/\s+/).length <= 6 && { label }),
    ...(url && { url }),
    ...(produces && { produces }),
    ...(reason && { why_not: reason }),
  }
}

export const parseSteps = (value: unknown): SetupStep[] =>
  objectsOf(Array.isArray(value) ? value.slice(0, STEPS_MAX) : [])
    .flatMap(readStep)
    .map((step, index) => ({ id: `s${index + 1}`, ...step }))

export type ExtractedSteps =
  { ok: true; steps: SetupStep[] } | { ok: false; reason: 'signed-out' | 'network' | 'auth' | 'server' }

/** Returns the function that has the service find the steps in an agent's reply. It never rejects. */
export const createSetupStepsExtractor =
  (callAsUser: CallAsUser) =>
  async (agent: CodingAgent, reply: string): Promise<ExtractedSteps> => {
    const request: SetupStepsRequest = { agent, reply: withoutSecrets(reply), now: new Date().toISOString() }
    const { status, body, error } = await callAsUser('desktop-intent?mode=setup-steps', request, {
      timeoutMs: TIMEOUT_MS,
    })
    if (error === 'signed-out') return { ok: false, reason: 'signed-out' }
    if (status === 0) return { ok: false, reason: 'network' }
    if (status === 401 || status === 403) return { ok: false, reason: 'auth' }
    const answer = asObject(body) ?? {}
    if (status < 200 || status >= 300 || answer.success === false) return { ok: false, reason: 'server' }
    return { ok: true, steps: parseSteps(answer.steps) }
  }
