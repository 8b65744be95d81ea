/**
 * Holds the content of the three respiration stages, shared by the slide, the breakdown card and
 * the demo script. The array order matters: it sets the order on the slide, the order of speaking,
 * and which entries count as already reached. An `id` also forms the anchor name `slide-<id>`, by
 * which the script finds the stage to highlight.
 */
interface RespirationStage {
  id: 'glycolysis' | 'cycle' | 'phosphorylation'
  tone: 'sky' | 'green' | 'amber'
  /** How much energy the stage yields. */
  badge: string
  name: string
  about: string
  /** How the slide describes it. */
  onSlide: string
  /** How Jarn explains it. */
  explanation: string
}

/**
 * Derived from the interface, so a new id there reaches the card and the demo without a second
 * list.
 */
export type RespirationStageId = RespirationStage['id']

/** The stages of the diagram on the slide, in their order. */
export const RESPIRATION_STAGES: readonly RespirationStage[] = [
  {
    id: 'glycolysis',
    tone: 'sky',
    badge: '2 ATP',
    name: 'Glycolysis',
    about: 'Splits glucose into pyruvate in the cytoplasm and loads NADH carriers.',
    onSlide: 'C₆H₁₂O₆ → 2 pyruvate + 2 NADH',
    explanation: 'First, the cell splits sugar. That gives it two units of energy.',
  },
  {
    id: 'cycle',
    tone: 'green',
    badge: '2 ATP',
    name: 'Citric Acid Cycle',
    about: 'Strips the remaining electrons into NADH and FADH2 inside the matrix.',
    onSlide: '2 acetyl-CoA → 6 NADH + 2 FADH₂',
    explanation: 'Then it takes out the electrons that are left. Two more.',
  },
  {
    id: 'phosphorylation',
    tone: 'amber',
    badge: '~26-28 ATP',
    name: 'Oxidative Phosphorylation',
    about: 'Uses the H+ proton gradient across the inner membrane to spin ATP synthase.',
    onSlide: 'ΔpH → ATP synthase (F₀F₁)',
    explanation: 'And those electrons drive a tiny turbine, which makes all the rest.',
  },
]
