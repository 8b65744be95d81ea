import { expect, test } from 'vitest'
import { isSecretAsk } from './secret-ask.ts'

test.each([
  'Add this to my calendar: https://meet.test/j/89234567890?pwd=QUJDREVG.1\nMeeting ID: 892 3456 7890\nPasscode: 482913',
  'open https://docs.test/shared/plan?token=aB3dE5fG7h',
  'unsubscribe me at https://news.test/unsubscribe?token=aB3dE5fG7h',
  'why does user.password = bcrypt.hashSync(password, 10) fail',
  'what is wrong with token = session.token',
  'password = os.getenv("DB_PASSWORD")',
  'why does OpenShop(api_key=api_key) fail',
  'def __init__(self, password): self.password = password',
  'await login({ email: email, password: password })',
  'const apiKey = import.meta.env.VITE_API_KEY',
  'password = request.form["password"]',
  'const token = req.headers.authorization.split(" ")[1]',
  'const token = createToken(user.id)',
])('takes %j', (ask) => expect(isSecretAsk(ask)).toBe(false))

test.each([
  'Customer ID: 12345678 Password: Sommer2026',
  'Meeting ID: 892 3456 7890 Passcode: 482913 Netflix password: Sommer2026',
  'password: hunter22',
  'password = sunnydays',
  'password: password',
  'password: top.secret',
  'password: MyPassword(1)',
  'password = settings["Sommer2026"]',
  'token = createToken("Sommer2026")',
  'spring.datasource.password=sunny.days',
  'DB_PASSWORD=hunter(two)',
  'user.password = bcrypt.hashSync("Sommer2026", 10)',
  'open https://x.test/shared?access_token=aB3dE5fG7h',
  'open https://x.test/reset-password?token=abcdefghij',
  'open https://x.test/shared#token=aB3dE5fG7h',
  `open https://x.test/shared?token=sk-${'a'.repeat(24)}`,
])('refuses %j', (ask) => expect(isSecretAsk(ask)).toBe(true))
