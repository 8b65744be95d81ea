/*
 * Holds the fixed table of applications and web tools that the rest of the code receives as its
 * `tools` list. Lookups by application name compare `names` and `frontNames` with normalised text,
 * so an entry in capitals would never match. Where several entries fit, those lookups take the
 * first, which makes the order of the table matter. A name with a version, such as "Photoshop
 * 2025", is reduced to "photoshop" and then matched only to entries that have `toolPack` and no
 * `origin`. Web tools are found by comparing `origin` with the origin of the page in front.
 */
import type { KnowledgeTool } from './knowledge-tool.ts'

/**
 * The value is compared with `URL.origin`, so it must have no path and no closing slash. Three
 * entries share it, and `frontWebToolFor` tells them apart by the page's path, using a constant of
 * its own that must stay equal to this one. A page with an unlisted path, such as `/forms/d/1`,
 * gets the first entry with this origin, which is Google Docs; moving the three entries around
 * would change that.
 */
const GOOGLE_EDITORS = 'https://docs.google.com'

/** The tools that Jarn knows by name. An id that ends in a version is listed for each version seen. */
export const BUNDLED_TOOLS: readonly KnowledgeTool[] = [
  {
    id: 'photoshop',
    name: 'Photoshop',
    names: ['photoshop', 'adobe photoshop', 'fotoshop', 'ps'],
    bundleId: 'com.adobe.Photoshop',
    toolPack: true,
    docs: {
      shortcuts: 'https://helpx.adobe.com/photoshop/using/default-keyboard-shortcuts.html',
      help: 'https://helpx.adobe.com/photoshop/desktop/save-and-export/save-files/save-your-work.html',
    },
  },
  {
    id: 'illustrator',
    name: 'Illustrator',
    names: ['illustrator', 'adobe illustrator'],
    bundleId: 'com.adobe.illustrator',
    toolPack: true,
    docs: { shortcuts: 'https://helpx.adobe.com/illustrator/using/default-keyboard-shortcuts.html' },
  },
  {
    id: 'indesign',
    name: 'InDesign',
    names: ['indesign', 'adobe indesign', 'in design'],
    bundleId: 'com.adobe.InDesign',
    toolPack: true,
    docs: {
      shortcuts:
        'https://helpx.adobe.com/indesign/desktop/get-started/settings-and-preferences/keyboard-shortcuts.html',
    },
  },
  {
    id: 'lightroom',
    name: 'Lightroom Classic',
    // "Adobe Lightroom" is the system's name of another application.
    names: ['lightroom', 'lightroom classic', 'adobe lightroom classic', 'light room', 'lrc'],
    bundleId: 'com.adobe.LightroomClassicCC7',
    toolPack: true,
    docs: { shortcuts: 'https://helpx.adobe.com/lightroom-classic/help/keyboard-shortcuts.html' },
  },
  {
    id: 'premiere',
    name: 'Premiere Pro',
    names: ['premiere pro', 'adobe premiere pro', 'adobe premiere', 'premiere'],
    bundleId: 'com.adobe.PremierePro',
    bundleIds: ['com.adobe.PremierePro.25', 'com.adobe.PremierePro.27'],
    toolPack: true,
    docs: {
      shortcuts:
        'https://helpx.adobe.com/premiere/desktop/get-started/keyboard-shortcuts/default-keyboard-shortcuts.html',
    },
  },
  {
    id: 'aftereffects',
    name: 'After Effects',
    names: ['after effects', 'adobe after effects', 'aftereffects', 'ae'],
    frontNames: ['afterfx'],
    bundleId: 'com.adobe.AfterEffects',
    bundleIds: ['com.adobe.AfterEffects.application'],
    toolPack: true,
    docs: { shortcuts: 'https://helpx.adobe.com/after-effects/using/keyboard-shortcuts-reference.html' },
  },
  {
    id: 'acrobat',
    name: 'Acrobat',
    names: ['acrobat', 'adobe acrobat', 'acrobat pro', 'adobe acrobat pro', 'adobe acrobat dc'],
    bundleId: 'com.adobe.Acrobat.Pro',
    toolPack: true,
    docs: {
      shortcuts:
        'https://helpx.adobe.com/acrobat/desktop/get-started/preferences-and-settings/keyboard-shortcuts.html',
      help: 'https://helpx.adobe.com/acrobat/desktop/get-started/learn-the-basics/navigation.html',
    },
  },
  {
    id: 'autocad',
    name: 'AutoCAD',
    names: ['autocad', 'autodesk autocad', 'autocad lt', 'auto cad', 'acad'],
    bundleId: 'com.autodesk.AutoCAD2027',
    bundleIds: ['com.autodesk.AutoCAD2026', 'com.autodesk.AutoCAD2025', 'com.autodesk.AutoCAD2024'],
    toolPack: true,
    docs: {
      shortcuts: 'https://www.autodesk.com/shortcuts/autocad',
      help: 'https://help.autodesk.com/cloudhelp/2022/ENU/AutoCAD-LT/files/GUID-BB0C3E79-66AF-4557-9140-D31B4CF3C9CF.htm',
    },
  },
  {
    id: 'fusion',
    name: 'Fusion',
    names: ['fusion 360', 'autodesk fusion', 'autodesk fusion 360', 'fusion'],
    frontNames: ['fusion360'],
    bundleId: 'com.autodesk.fusion360',
    bundleIds: ['com.autodesk.fusion'],
    toolPack: true,
    docs: {
      help: 'https://help.autodesk.com/cloudhelp/ENU/Fusion-GetStarted/files/GUID-F0491540-0324-470A-B651-2238D0EFAC30.htm',
    },
  },
  {
    id: 'blender',
    name: 'Blender',
    names: ['blender', 'blender 3d'],
    bundleId: 'org.blenderfoundation.blender',
    toolPack: true,
    docs: {
      shortcuts: 'https://docs.blender.org/manual/en/latest/interface/keymap/blender_default.html',
      help: 'https://docs.blender.org/manual/en/latest/interface/controls/templates/operator_search.html',
    },
  },
  {
    id: 'rhino',
    name: 'Rhino',
    names: ['rhino', 'rhinoceros', 'rhino 3d', 'rhinoceros 3d'],
    bundleId: 'com.mcneel.rhinoceros',
    bundleIds: ['com.mcneel.rhinoceros.9'],
    toolPack: true,
    docs: { shortcuts: 'https://docs.mcneel.com/rhino/8/help/en-us/user_interface/shortcuts.htm' },
  },
  {
    id: 'sketchup',
    name: 'SketchUp',
    names: ['sketchup', 'sketchup pro', 'trimble sketchup', 'sketch up'],
    bundleId: 'com.sketchup.SketchUp.2026',
    toolPack: true,
    docs: {
      shortcuts: 'https://help.sketchup.com/en/default-keyboard-shortcuts',
      help: 'https://help.sketchup.com/en/sketchup/tips-and-tricks',
    },
  },
  {
    id: 'resolve',
    name: 'DaVinci Resolve',
    names: ['davinci resolve', 'da vinci resolve', 'davinci', 'resolve'],
    bundleId: 'com.blackmagic-design.DaVinciResolve',
    bundleIds: ['com.blackmagic-design.DaVinciResolveLite'],
    docs: { help: 'https://www.blackmagicdesign.com/products/davinciresolve/training' },
  },
  {
    id: 'matlab',
    name: 'MATLAB',
    names: ['matlab', 'mathworks matlab', 'mat lab'],
    bundleId: 'com.mathworks.matlab',
    toolPack: true,
    docs: {
      shortcuts: 'https://www.mathworks.com/help/matlab/matlab_env/keyboard-shortcuts.html',
      help: 'https://uk.mathworks.com/help/matlab/workspace.html',
    },
  },
  {
    id: 'rstudio',
    name: 'RStudio',
    names: ['rstudio', 'r studio', 'rstudio ide', 'posit rstudio'],
    bundleId: 'com.rstudio.desktop',
    bundleIds: ['org.rstudio.RStudio'],
    toolPack: true,
    docs: {
      shortcuts: 'https://docs.posit.co/ide/user/ide/reference/shortcuts.html',
      help: 'https://docs.posit.co/ide/user/ide/guide/code/console.html',
    },
  },
  {
    id: 'spss',
    name: 'SPSS Statistics',
    names: ['spss', 'spss statistics', 'ibm spss statistics', 'ibm spss', 'pasw'],
    frontNames: ['stats'],
    toolPack: true,
    docs: {
      scripting:
        'https://www.ibm.com/docs/en/spss-statistics/cd?topic=reference-introduction-guide-command-syntax',
    },
  },
  {
    id: 'stata',
    name: 'Stata',
    names: ['stata', 'stata mp', 'stata se', 'stata be', 'statamp', 'statase', 'statabe'],
    bundleId: 'com.stata.stata19',
    toolPack: true,
    docs: { help: 'https://www.stata.com/manuals/pwindowpush.pdf' },
  },
  {
    id: 'quickbooks',
    name: 'QuickBooks Online',
    names: ['quickbooks', 'quickbooks online', 'intuit quickbooks', 'quick books', 'qbo'],
    origin: 'https://app.qbo.intuit.com',
    toolPack: true,
    docs: {
      shortcuts:
        'https://quickbooks.intuit.com/learn-support/en-us/help-article/product-setup/keyboard-shortcuts-quickbooks-online/L49aUqVh2_US_en_US',
    },
  },
  {
    id: 'xero',
    name: 'Xero',
    names: ['xero', 'xero accounting'],
    origin: 'https://go.xero.com',
    toolPack: true,
    docs: { help: 'https://central.xero.com/s/article/Reconcile-your-bank-account' },
  },
  {
    id: 'google-docs',
    name: 'Google Docs',
    names: ['google docs', 'google doc'],
    origin: GOOGLE_EDITORS,
    docs: { help: 'https://support.google.com/docs/answer/13466905' },
  },
  {
    id: 'google-sheets',
    name: 'Google Sheets',
    names: ['google sheets', 'google sheet', 'google spreadsheet'],
    origin: GOOGLE_EDITORS,
    docs: { shortcuts: 'https://support.google.com/docs/answer/181110' },
  },
  {
    id: 'google-slides',
    name: 'Google Slides',
    names: ['google slides'],
    origin: GOOGLE_EDITORS,
    docs: {
      shortcuts: 'https://support.google.com/docs/answer/1696717',
      help: 'https://support.google.com/docs/answer/1694830',
    },
  },
  {
    id: 'linear',
    name: 'Linear',
    names: ['linear'],
    origin: 'https://linear.app',
    docs: { help: 'https://linear.app/docs/mcp' },
  },
  {
    id: 'stripe',
    name: 'Stripe',
    names: ['stripe'],
    origin: 'https://dashboard.stripe.com',
    docs: { help: 'https://docs.stripe.com/mcp' },
  },
  {
    id: 'vercel',
    name: 'Vercel',
    names: ['vercel'],
    origin: 'https://vercel.com',
    docs: { help: 'https://vercel.com/docs/rest-api' },
  },
]
