/** The answer without code blocks and quotations, which are the words of the project and of its pages. */
export const ownWords = (answer: string): string =>
  answer
    .replace(/```[\s\S]*?(?:```|$)/g, ' ')
    .replace(/^\s*>.*$/gm, ' ')
    .replace(/"[^"\n]{1,400}"|“[^”\n]{1,400}”/g, '""')
    .replace(/`[^`\n]*\?[^`\n]*`/g, '``')
