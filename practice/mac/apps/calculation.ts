/**
 * Evaluates a sum key by key, holding the number in view as text and the unfinished left sides on
 * a stack. An operator first settles the waiting operations that bind at least as tightly, then
 * joins the stack with the result; "=" settles them all. In 2 + 3 × 4 =, both "2 +" and "3 ×"
 * wait, then 3 × 4 gives 12 and 2 + 12 gives 14.
 */
type Operator = '+' | '−' | '×' | '÷'

const operate: Record<Operator, (a: number, b: number) => number> = {
  '+': (a, b) => a + b,
  '−': (a, b) => a - b,
  '×': (a, b) => a * b,
  '÷': (a, b) => a / b,
}
const rank = (operator: Operator) => (operator === '×' || operator === '÷' ? 2 : 1)
const maxDigits = 12

/** A pocket calculator's logic. "×" and "÷" take precedence over "+" and "−". */
export class Calculation {
  #typed = '0'
  /** The next digit starts a new number. */
  #fresh = true
  #operatorWasLast = false
  /** Numbers that wait for the one being typed. */
  #waiting: { number: number; operator: Operator }[] = []

  get display(): string {
    // The text keeps the plain hyphen, which `Number` can read; only the display gets the minus
    // sign.
    return this.#typed.replaceAll('-', '−')
  }

  press(key: string) {
    if (/^\d$/.test(key)) this.#digit(key)
    else if (key === '.') this.#point()
    else if (key === 'C') this.#clear()
    else if (key === '⌫') this.#dropDigit()
    else if (key === '±') this.#show(-this.#number, this.#fresh)
    else if (key === '%') this.#show(this.#number / 100)
    else if (key === '=') this.#reduce(0)
    else if (key in operate) this.#operator(key as Operator)
    // Set after the key is handled, so that `#operator` still sees what the key before it was.
    this.#operatorWasLast = key in operate
  }

  get #number() {
    return Number(this.#typed)
  }

  #digit(key: string) {
    if (this.#fresh || this.#typed === '0') this.#typed = key
    else if (this.#typed.replace(/\D/g, '').length < maxDigits) this.#typed += key
    this.#fresh = false
  }

  #point() {
    if (this.#fresh) this.#typed = '0'
    if (!this.#typed.includes('.')) this.#typed += '.'
    this.#fresh = false
  }

  #dropDigit() {
    if (this.#fresh) return
    const rest = this.#typed.slice(0, -1)
    // Deleting the 7 of "-7" would leave a lone sign, which becomes "0".
    this.#typed = /\d/.test(rest) ? rest : '0'
  }

  #clear() {
    this.#typed = '0'
    this.#fresh = true
    this.#waiting = []
  }

  #operator(operator: Operator) {
    // A second operator in a row replaces the first.
    if (this.#operatorWasLast) this.#waiting.pop()
    this.#reduce(rank(operator))
    this.#waiting.push({ number: this.#number, operator })
    this.#fresh = true
  }

  /** Evaluates the pending operations of this precedence or higher. */
  #reduce(least: number) {
    let number = this.#number
    for (let last = this.#waiting.at(-1); last && rank(last.operator) >= least; last = this.#waiting.at(-1)) {
      number = operate[last.operator](last.number, number)
      this.#waiting.pop()
    }
    this.#show(number)
  }

  #show(number: number, fresh = true) {
    // Rounding to 12 digits turns 0.30000000000000004 into 0.3. "Error" reads back as NaN, so it
    // persists through further operations until a new number or C.
    this.#typed = Number.isFinite(number) ? String(Number(number.toPrecision(maxDigits))) : 'Error'
    this.#fresh = fresh
  }
}
