/** Whether the push-to-talk shortcut works, and why not. */
export interface PttHealth {
  alive: boolean
  /** "not-included": this version has no native helper. "helper-missing": this copy has lost it. */
  reason:
    | 'ok'
    | 'starting'
    | 'secure-input'
    | 'not-included'
    | 'helper-missing'
    | 'not-trusted'
    | 'input-monitoring'
    | 'dead'
  /** The app that holds secure keyboard input. */
  holder?: string
  /** The app whose entry in the system's settings counts for Jarn, if it is another one. */
  countedApp?: string
}

interface PttNotice {
  title: string
  detail: string
  cta: 'accessibility' | 'input' | 'click-to-talk'
  ctaLabel: string
  clickToTalk: true
}

/** Apps that have a Secure Keyboard Entry item in their application menu. */
const MENU_TOGGLE_HOLDER = /^(terminal|iterm2?|kitty|ghostty)$/i
const MAX_HOLDER_LENGTH = 40

/** Reduces a process name to the app's name as its menu bar shows it. */
export function cleanHolderName(holder = ''): string {
  return holder
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/\.app$| Helper( \(.*\))?$/i, '')
    .slice(0, MAX_HOLDER_LENGTH)
}

function secureInputFix(holder?: string): string {
  const name = cleanHolderName(holder)
  if (!name) {
    return 'Another app is blocking keyboard shortcuts (often a password field or Secure Keyboard Entry in a terminal). Click to talk for now.'
  }
  return MENU_TOGGLE_HOLDER.test(name)
    ? `${name} has Secure Keyboard Entry on, so your shortcut can't reach Jarn. Turn it off in the ${name} menu, or click to talk.`
    : `${name} is protecting a password field, so your shortcut can't reach Jarn. Click to talk, or leave that field.`
}

function describe({ reason, holder, countedApp = 'Jarn' }: PttHealth): Omit<PttNotice, 'clickToTalk'> {
  const clickToTalk = { cta: 'click-to-talk', ctaLabel: 'Click to talk' } as const
  switch (reason) {
    case 'not-trusted':
      return {
        title: 'Push-to-talk is off',
        detail: `Jarn needs Accessibility to hear your shortcut. Turn ${countedApp} on in Privacy & Security, Accessibility.`,
        cta: 'accessibility',
        ctaLabel: 'Fix',
      }
    case 'input-monitoring':
      return {
        title: 'Push-to-talk is off',
        detail: `Jarn needs Input Monitoring to hear your shortcut. Turn ${countedApp} on in Privacy & Security, Input Monitoring.`,
        cta: 'input',
        ctaLabel: 'Fix',
      }
    case 'secure-input':
      return { title: 'Push-to-talk paused', detail: secureInputFix(holder), ...clickToTalk }
    case 'helper-missing':
      return {
        title: 'Push-to-talk can’t start',
        detail: 'Part of Jarn is missing from this copy. Reinstall Jarn, or click to talk for now.',
        ...clickToTalk,
      }
    default:
      return {
        title: 'Push-to-talk isn’t running right now',
        detail: 'Jarn is restarting it. Click to talk for now.',
        ...clickToTalk,
      }
  }
}

const QUIET: readonly PttHealth['reason'][] = ['ok', 'starting', 'not-included']

/** What to tell the user about the shortcut; null while there is nothing that they can do. */
export function pttNotice(health: PttHealth | null | undefined): PttNotice | null {
  if (!health || health.alive || QUIET.includes(health.reason)) return null
  return { ...describe(health), clickToTalk: true }
}
