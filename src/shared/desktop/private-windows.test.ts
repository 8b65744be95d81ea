import { expect, it } from 'vitest'
import { isPrivateLabel, isPrivateTitle } from './private-windows.ts'

it.each<[app: string, title: string, isPrivate: boolean]>([
  ['Google Chrome', 'Gezeiten - Google Chrome (anonym)', true],
  ['Google Chrome', '潮汐 - Google Chrome（无痕）', true],
  ['Google Chrome', 'גאות - Google Chrome (\u200fגלישה בסתר\u200f)', true],
  ['Google Chrome Beta', 'Gezeiten - Google Chrome Beta (anonym)', true],
  ['Brave Browser', 'Gezeiten - Brave (Privat)', true],
  ['Microsoft Edge', 'Gezeiten – Microsoft\u200b Edge (InPrivate)', true],
  ['Firefox', 'Gezeiten — Privater Modus', true],
  ['Firefox', 'Gezeiten — Mozilla Firefox Privater Modus', true],
  ['Firefox', 'Marées — Navigation privée de Mozilla Firefox', true],
  ['firefox', 'Mozilla Firefox Privater Modus', true],
  ['firefox', 'Navigation privée de Mozilla Firefox', true],
  ['Firefox', 'Getijden — Mozilla Firefox-privénavigatie', true],
  ['Safari', 'Tidvatten, privat surfning', true],
  ['Google Chrome', 'Tides - Google Chrome (Incognito)', true],
  // An ordinary window.
  ['Google Chrome', 'Umfrage (anonym) - Google Chrome', false],
  ['Google Chrome', 'Umfrage (anonym)', false],
  ['Google Chrome', 'Приливы - Google Chrome (Ада)', false],
  ['Google Chrome', 'Hilfe — Privater Modus', false],
  ['Safari', 'Privates Surfen in Safari auf dem Mac', false],
  ['firefox', 'Mozilla Firefox', false],
  ['firefox', 'Privater Modus — Mozilla Firefox', false],
  ['Firefox', 'Privater Modus – Surfen ohne Verlauf | Hilfe zu Firefox', false],
  ['TextEdit', 'Umfrage (anonym)', false],
  ['TextEdit', 'Gezeiten - Google Chrome (anonym)', false],
])('tells by the title in %s, "%s", that the window is private: %s', (app, title, isPrivate) => {
  expect(isPrivateTitle(title, app)).toBe(isPrivate)
})

it.each<[app: string, label: string, isPrivate: boolean]>([
  ['Google Chrome', 'Inkognito', true],
  ['Google Chrome', 'Inkognito (2)', true],
  ['Google Chrome', 'シークレット（2）', true],
  ['Google Chrome', '시크릿 모드(창 2개)', true],
  ['Google Chrome', '无痕模式（已打开 2 个窗口）', true],
  ['Google Chrome', '5 окон в режиме инкогнито', true],
  ['Google Chrome', '2 نافذة للتصفُّح المتخفي', true],
  ['Google Chrome', 'Incognito', true],
  ['Google Chrome', 'Anonym', false],
  ['Google Chrome', 'Privat', false],
  ['Google Chrome', 'Neues Inkognito-Fenster', false],
  ['Firefox', 'Privater Modus', true],
  ['Notes', 'Inkognito', false],
])(
  'takes a control of %s with the label "%s" for the mark of a private window: %s',
  (app, label, isPrivate) => {
    expect(isPrivateLabel(label, app)).toBe(isPrivate)
  },
)
