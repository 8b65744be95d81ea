/*
 * Sorts a roadmap step by its wording into what Jarn does, what Jarn shows and what is left to the
 * user. Title and ask are joined into one text and tried against two tables of patterns, first the
 * user's own steps and then the guided ones; what fits neither is Jarn's. The reason comes from
 * the rule that matched, or from the phase when none did. A missing pattern thus makes a step
 * Jarn's, so new wording has to be added to a table to hold it back.
 */
import type { PhaseId } from '../../../../../shared/roadmap/phase-graph.ts'
import type { RoadmapStep } from '../../../../../shared/roadmap/roadmap.ts'
import { phrase } from '../../../../../shared/util/phrase-pattern.ts'
import type { StepAbility } from './records.ts'

/**
 * With one of these names before "account" the step is the user's whatever follows, as in "Open a
 * Stripe account". The general rule without a name makes exceptions for words like "settings" or
 * "screen", which mean a part of the app.
 */
const SERVICES = [
  'stripe|supabase|vercel|netlify|github|cloudflare|resend|twilio|posthog|sentry|clerk|auth0|firebase',
  'expo|apple|google|aws|openai|anthropic',
]

/**
 * The words excluded at the end of a pattern matter as much as those it looks for. "Register a new
 * domain for the launch" fits the domain rule, but "Pick a domain to use" does not, because "to"
 * follows. In "Get the domain name connected" the optional "name" cannot be skipped to get round
 * the exclusion of "connected", since "name" is itself excluded after "domain".
 */
type Rule = readonly [pattern: RegExp, why: string]

/** Steps that only the user can do. */
const HUMAN_ONLY: readonly Rule[] = [
  [
    phrase`
      \b(?:buy|purchase|register|renew|transfer|get|choose|pick)(?: an?| the| your| yourself a)?
      (?: new| custom| real)? domain(?: name)?\b(?! name\b)
      (?! (?:connected|verified|working|pointing|record|set ?up|is|to)\b)`,
    'Only you can buy a domain: it goes on your card and in your name.',
  ],
  [
    phrase`
      \bsign ?up (?:for|at|with)\b|
      \b(?:create|make|open|set ?up|register) (?:an?|your|the)(?: free| paid| new)? ${SERVICES} account\b|
      \b(?:create|make|open|set ?up) (?:an?|your)(?: free| new)? account\b
      (?! (?:model|table|schema|type|page|screen|component|record|row|settings|menu)\b)`,
    'You have to create the account yourself. Jarn will not sign up as you.',
  ],
  [
    phrase`
      \b(?:bank account|routing number|payout details?|payouts?|tax (?:id|info|information|details)|
      business details|identity verification|verify your (?:business|identity)|kyc|billing details|
      card details|enter your card|add a (?:credit )?card|upgrade to (?:(?:a |the )?paid))\b`,
    'This is money and identity: your bank, your ID. It never passes through Jarn.',
  ],
  [
    phrase`
      \b(?:decide|choose|pick|settle on)(?: on)?(?: your| the| a)? (?:prices?|pricing|price point|
      paid tiers?|plan tiers?|(?:brand|business|company|product) name|logo)\b`,
    'A pricing and naming call is yours to make. Jarn can only build what you decide.',
  ],
  [
    phrase`
      \b(?:(?:post|post it) (?:on|to)|launch on|submit(?: it)? to)
      (?: product hunt| hacker news| reddit| twitter| x| linkedin)\b|
      \b(?:tweet|announce it|announce the launch|tell your (?:friends|audience|list)|email your list)\b`,
    'Announcing is you speaking as you. Jarn never posts in your name.',
  ],
  [
    phrase`
      \b(?:talk to|interview|call|meet with)(?: \d+)?(?: your| some| potential| real)?
      (?: users?| customers?| founders?| friends?)\b|
      \brecord (?:a|the|your) (?:demo|walkthrough|video|screencast)\b|
      \btake(?: a| some)? (?:photos?|screenshots? of your)\b`,
    'This one happens away from the keyboard, so it is yours.',
  ],
]

/** Steps that Jarn shows and the user does. */
const GUIDE_ONLY: readonly Rule[] = [
  [
    phrase`
      \b(?:create|get|generate|copy|paste|rotate) (?:an?|the|your)(?: [\w-]+){0,2} (?:api |secret |access )
      (?:key|token)s?\b`,
    'A key is a secret, so you copy it yourself. Jarn shows you where it is and where it goes.',
  ],
  [
    phrase`\b(?:dns (?:records?|settings)|name ?servers?|point (?:the|your) domain)\b`,
    'Your domain is changed at the company that sold it to you. Jarn shows you each setting.',
  ],
  [
    phrase`\b(?:app store connect|testflight|play console|submit (?:it|the app|your app) for review)\b`,
    'The store takes the app in your name. Jarn shows you each page of the form.',
  ],
  [
    phrase`\bon (?:a|your)(?: real| physical)? (?:phone|iphone|ipad|device)\b`,
    'This needs your own device. Jarn tells you what to try on it.',
  ],
]

/**
 * Used only for steps that Jarn does; a phase without an entry gets the general sentence.
 */
const PHASE_WHY: Partial<Record<PhaseId, string>> = {
  plan: 'Jarn writes it down with you. Nothing is built yet.',
  testing: 'Jarn writes the tests and runs them.',
  security: 'Jarn checks the code first and changes only what is unsafe.',
  launch: 'Jarn prepares it. Nothing is published before your yes.',
}

/** Tells who does a step of a phase. */
export function stepAbility(phase: PhaseId, step: Pick<RoadmapStep, 'title' | 'ask'>): StepAbility {
  const byUser = (why: string): StepAbility => ({ kind: 'none', shortLabel: '', why })
  // Without an ask there is nothing to hand to Jarn, so the wording of the title is not even
  // tried.
  if (!step.ask?.trim()) return byUser('This step is yours.')
  // Runs of spaces and tabs become one space, as the patterns are written with single spaces. The
  // line break between title and ask stays, which keeps the end of one and the start of the other
  // from reading as one phrase.
  const text = `${step.title}\n${step.ask}`.replace(/[^\S\n]+/g, ' ')
  // The first rule that matches gives the reason, so the order within a table decides which one is
  // shown.
  const whyOf = (rules: readonly Rule[]) => rules.find(([pattern]) => pattern.test(text))?.[1]
  // Has to come before the guided rules: "Open a Supabase account and copy the secret key" fits
  // both tables, and the account is the part that Jarn cannot do.
  const humanWhy = whyOf(HUMAN_ONLY)
  if (humanWhy) return byUser(humanWhy)
  const guideWhy = whyOf(GUIDE_ONLY)
  if (guideWhy) return { kind: 'show', shortLabel: 'Show me how', why: guideWhy }
  return {
    kind: 'do',
    shortLabel: 'Do it with Jarn',
    why: PHASE_WHY[phase] ?? 'Jarn starts this step with you in the pill up top.',
  }
}
