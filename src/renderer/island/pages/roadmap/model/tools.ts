/*
 * Builds tool references from names, and splits the entries of an assessed stack into such names.
 * The logo decides how a tool is identified: with a known logo its spellings share one key,
 * without one the trimmed lowercase name is the key.
 */
import type { LogoRef, Provenance, ToolRef } from './records.ts'
import { logoForTool, normalizeTool } from './tool-logos.ts'

const SCOPED_PACKAGE = /^@[^\s/@]+\/[^\s/@]+(?:@\S+)?$/

/** The name under which a tool is listed once. */
export const toolKey = (name: string, logo: LogoRef): string =>
  logo.kind === 'none' ? name.trim().toLowerCase() : normalizeTool(name)

export function toolRefFrom(
  name: string,
  role: ToolRef['role'],
  provenance: Provenance,
  projectPath?: string,
): ToolRef {
  const logo = logoForTool(name)
  // The id below is still made from the original logo, so a project path changes the picture but
  // not the identity. An empty path counts as none.
  const isUnknown = logo.kind === 'none' && projectPath
  return {
    id: `${role}:${toolKey(name, logo)}`,
    name,
    role,
    logo: isUnknown ? { kind: 'project', toolName: name, projectPath } : logo,
    provenance,
  }
}

/** Lists the tools that one entry of an assessed stack names. */
export function stackToolNames(entry: string): string[] {
  const text = entry.trim()
  // Skips an entry that is nothing but "unknown"; a longer text with that word stays.
  if (!text || /^unknown$/i.test(text)) return []
  if (SCOPED_PACKAGE.test(text)) return [text]
  if (/^openai\s*\/\s*anthropic(?:\s+api)?$/i.test(text)) return ['OpenAI', 'Anthropic']
  if (/\breact native with expo\b/i.test(text)) return ['React Native', 'Expo']
  // "Browser extension with Deno" gives Deno alone. An entry that names neither tool gives an
  // empty list.
  if (/^browser extension\b/i.test(text))
    return ['Supabase', 'Deno'].filter((name) => text.toLowerCase().includes(name.toLowerCase()))
  return [text]
}
