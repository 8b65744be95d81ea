/*
 * Builds the table by which toolRefFor turns a label into a logo. It runs down the rows and takes
 * the first pattern that matches anywhere in the label, then measures how much of the label the
 * match covers. That first match ends the search even when it covers too little: "Claude in the
 * browser" matches 6 of 18 letters, so the label gets no logo and later rows are not tried. The
 * patterns are shared by all calls, and without a "g" flag they keep no position between them.
 */
import type { ToolHint } from '../../../shared/island/records.ts'

/**
 * The group makes both word boundaries hold for each alternative: with "gemini|bard", "Bard"
 * matches and "bardic" does not. Without it, the first boundary would bind to "gemini" alone and
 * the last to "bard".
 */
const words = (pattern: string, flags = 'i') => new RegExp(String.raw`\b(?:${pattern})\b`, flags)
/**
 * Omitted flags arrive in words as undefined, so its default "i" applies; an empty string is
 * passed on as it is.
 */
const site = (pattern: string, host: string, flags?: string) =>
  [words(pattern, flags), { kind: 'site', host }] as const
const app = (pattern: string, name: string) => [words(pattern), { kind: 'app', name }] as const

/** Which logo stands for a tool's name. The first row that matches decides. */
export const TOOLS: readonly (readonly [RegExp, ToolHint])[] = [
  site('claude|sonnet|opus|haiku|fable|anthropic', 'anthropic.com'),
  site(String.raw`chatgpt|openai|gpt(?:-?\d)?|o[134](?:-mini)?|codex`, 'openai.com'),
  site('gemini|bard', 'gemini.google.com'),
  site(String.raw`llama|meta\s+ai`, 'meta.com'),
  site('mistral', 'mistral.ai'),
  site('deepseek', 'deepseek.com'),
  site('grok|xai', 'x.ai'),
  site('perplexity', 'perplexity.ai'),
  site(String.raw`hugging\s*face`, 'huggingface.co'),

  site(String.raw`github(?:\s+copilot)?`, 'github.com'),
  site('gitlab', 'gitlab.com'),
  site('vercel', 'vercel.com'),
  site('netlify', 'netlify.com'),
  site('supabase', 'supabase.com'),
  site('firebase', 'firebase.google.com'),
  site('stripe', 'stripe.com'),
  site('linear', 'linear.app', ''),
  site('cloudflare', 'cloudflare.com'),
  site(String.raw`aws|amazon\s+web\s+services`, 'aws.amazon.com'),
  site('npm', 'npmjs.com'),
  site('gmail', 'mail.google.com'),
  site('youtube', 'youtube.com'),
  site('mixpanel', 'mixpanel.com'),
  site('sentry', 'sentry.io'),
  site('openrouter', 'openrouter.ai'),
  site('typescript', 'typescriptlang.org'),
  site('sharp', 'sharp.pixelplumbing.com'),
  site('deno', 'deno.com'),
  site('electron', 'electronjs.org'),
  site(String.raw`react\s*native`, 'reactnative.dev'),
  site('react[ -]navigation', 'reactnavigation.org'),
  site('meta marketing api(?: sdk)?|facebook business sdk', 'developers.facebook.com'),

  app('vs code|vscode|visual studio code', 'Visual Studio Code'),
  app('google chrome|chrome', 'Google Chrome'),
  app('safari', 'Safari'),
  app('firefox', 'Firefox'),
  app('slack', 'Slack'),
  app('notion', 'Notion'),
  app('figma', 'Figma'),
  app('spotify', 'Spotify'),
  app('cursor', 'Cursor'),
  app('xcode', 'Xcode'),
  app('iterm', 'iTerm'),
  app('terminal', 'Terminal'),
  app('docker', 'Docker'),
  site('postgres|postgresql', 'postgresql.org'),
]
