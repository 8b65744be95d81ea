const AGENT_COMMAND = /(?:^|[ ◂▸▶•—-])(?:claude|codex)(?:\s+--?[a-z\d][a-z\d-]*)*(\s.*|$)/i
const TERMINAL_SIZE = /\s*[—–-]\s*\d+[×x]\d+$/i
const PROMPT_MIN = 6

/** The prompt that a coding agent was started with, as its terminal's title shows it. */
export function promptFromTerminalTitle(title: string): string | undefined {
  const prompt = (AGENT_COMMAND.exec(title)?.[1] ?? '').replace(TERMINAL_SIZE, '').trim()
  return prompt.length >= PROMPT_MIN && !/^["']?\$\(/.test(prompt) ? prompt : undefined
}
