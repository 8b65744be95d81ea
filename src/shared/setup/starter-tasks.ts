/** A first task that the user can start with one click at the end of setup. */
export interface StarterChip {
  id: string
  label: string
  /** What the task will do. */
  hoverPreview?: string
  /** The task needs one detail from the user. */
  needs?: { question: string; placeholder: string }
  /** What Jarn is asked to do. "{detail}" stands for the user's detail. */
  ask: string
}

export const STARTER_TASKS: readonly StarterChip[] = [
  {
    id: 'build_site',
    label: 'Make a website for my idea',
    hoverPreview: "I'll build a first version you can look at.",
    needs: { question: "What's the idea?", placeholder: 'A booking site for my dog-walking business' },
    ask: 'Build me a one-page website for this idea and open it in my browser: {detail}',
  },
  {
    id: 'competitor_table',
    label: 'Size up my competitors',
    needs: { question: 'What does your business do?', placeholder: 'Meal-prep delivery in Austin' },
    ask: 'Research the top five competitors to this business: {detail}. Put their pricing, key features and a link for each side by side in a spreadsheet file and open it.',
  },
  {
    id: 'find_leads',
    label: 'Find 10 leads',
    needs: { question: 'What do you sell, and to whom?', placeholder: 'Bookkeeping for small restaurants' },
    ask: 'Find ten potential customers online for this business: {detail}. List each with a link and why they fit, then draft a short outreach email to the best one. Do not send it.',
  },
  {
    id: 'research_brief',
    label: 'Look something up for me',
    hoverPreview: "I'll search, read, and give you a short brief.",
    needs: { question: 'What do you want to know about?', placeholder: 'The best CRM for a 5-person team' },
    ask: 'Research this across several reliable sources and give me a one-page brief with the key points and a link for each source: {detail}',
  },
  {
    id: 'best_price',
    label: 'Find the best price',
    hoverPreview: "I'll compare stores and show you the best one. I won't buy anything.",
    needs: { question: 'What are you shopping for?', placeholder: 'Sony WH-1000XM6 headphones' },
    ask: 'Find the best current price for {detail} across at least four stores, with shipping and a link for each.',
  },
  {
    id: 'tidy_downloads',
    label: 'Tidy up my Downloads',
    hoverPreview: "I'll sort the files into folders and show you. Nothing gets deleted.",
    ask: 'Sort my Downloads folder into folders by type: documents, images, installers and other. Move files only, never delete anything, skip anything still downloading, and tell me what you moved.',
  },
  {
    id: 'study_plan',
    label: 'Build a study plan',
    hoverPreview: 'Turns a reading or syllabus into a clear study schedule',
    needs: { question: 'Which class or topic?', placeholder: 'Biology exam, Chapter 4...' },
    ask: 'Turn my notes or syllabus for {detail} into a step-by-step study checklist in a local note, never delete any files',
  },
  {
    id: 'sheet_fix',
    label: 'Clean up a spreadsheet',
    hoverPreview: 'Finds broken formulas and formats columns cleanly',
    needs: { question: 'Which sheet or data should I fix?', placeholder: 'Q4 sales sheet, budget...' },
    ask: 'Check the open spreadsheet for {detail}, fix broken formulas, and summarize the changes without sending anything',
  },
  {
    id: 'explain_screen',
    label: 'Explain my screen',
    hoverPreview: 'Breaks down a bill, setting, or page in plain words',
    ask: 'Look at what is open on my screen right now and explain the key details, costs, or toggles in plain language',
  },
]

/** The most characters of a detail that reach an ask. */
export const STARTER_DETAIL_MAX = 300

/** Returns null for an unknown id, or if the task needs a detail and none is given. */
export function starterAsk(id: unknown, detail?: unknown): string | null {
  const task = STARTER_TASKS.find((chip) => chip.id === id)
  if (!task) return null
  if (!task.needs) return task.ask
  const given =
    typeof detail === 'string' ? detail.replace(/\s+/g, ' ').trim().slice(0, STARTER_DETAIL_MAX) : ''
  // A replacement text would interpret "$&" and the like in the user's words.
  return given ? task.ask.replace('{detail}', () => given) : null
}
