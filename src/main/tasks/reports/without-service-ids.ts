/** How Supabase names a project. The name means nothing to the user. */
const REF = '[a-z]{20}'
const DASHBOARD = new RegExp(String.raw`https://[\w.-]+/dashboard/project/${REF}\S*`, 'g')
const IN_PARENTHESES = new RegExp(
  String.raw`\s*\((?:(?:[Pp]roject (?:[Rr]ef|[Ii][Dd])|[Pp]roject|[Rr]ef|[Ii][Dd]):?\s+)?${REF}\)`,
  'g',
)
const MENTION = new RegExp(String.raw`,?\s+(?:[Rr]ef|[Ii][Dd]):?\s+${REF}\b`, 'g')

/** The text without the references of hosted databases. Only a text about them is changed. */
export const withoutServiceIds = (text: string): string =>
  /supabase/i.test(text)
    ? text
        .replace(DASHBOARD, 'the Supabase dashboard')
        .replace(IN_PARENTHESES, '')
        .replace(MENTION, '')
        .replace(/ {2,}/g, ' ')
    : text
