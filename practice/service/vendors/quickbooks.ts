/*
 * Plays two QuickBooks hosts from memory: one hands the sign-in over to `answerSignIn`, the other
 * answers reads of a single company's books. The company's number ties them together, since the
 * sign-in gives it out as `realmId` and the books expect it in the path. The invoices are also
 * returned as `contents`, so a change to that array shows in the next query.
 */
import { answerSignIn } from './grants.ts'
import type { PlayedVendor } from './vendor.ts'

const COMPANY = '9341453'

/** Intuit's sign-in, on which a company is chosen, and the books of that company. */
export function playQuickBooks() {
  const invoices = [
    {
      Id: '7',
      DocNumber: '1007',
      TxnDate: '2026-12-20',
      Balance: 420,
      CustomerRef: { value: '3', name: 'Ben Okoro' },
    },
    {
      Id: '6',
      DocNumber: '1006',
      TxnDate: '2026-12-02',
      Balance: 0,
      CustomerRef: { value: '4', name: 'Mara Lind' },
    },
  ]

  function answer(_request: Request, { pathname, searchParams: query }: URL): Response {
    // A path for another company keeps its prefix, so it matches none of the cases below and ends
    // in the "Unsupported" fault.
    const path = pathname.replace(`/v3/company/${COMPANY}/`, '')
    if (path === `companyinfo/${COMPANY}`)
      return Response.json({ CompanyInfo: { CompanyName: 'Harbour prints', Country: 'IE', CompanyAddr: {} } })
    if (path === 'query') {
      // The rest of the query's text is ignored. Without this condition both invoices come back;
      // with it only 1007 does, whose balance is 420.
      const unpaid = query.get('query')?.includes("Balance > '0'")
      return Response.json({
        QueryResponse: { Invoice: invoices.filter(({ Balance }) => !unpaid || Balance > 0) },
      })
    }
    if (!path.startsWith('reports/')) return Response.json({ Fault: { Error: [{ Message: 'Unsupported' }] } })
    const line = (name: string, value: string) => ({ ColData: [{ value: name }, { value }] })
    // Apart from the name, which follows the path, every report has the same period and rows,
    // whatever the query asks for.
    return Response.json({
      Header: {
        ReportName: path.slice('reports/'.length),
        Currency: 'EUR',
        StartPeriod: '2026-11-01',
        EndPeriod: '2026-11-30',
      },
      Columns: { Column: [{ ColTitle: '' }, { ColTitle: 'Total' }] },
      Rows: {
        Row: [
          {
            Header: line('Income', ''),
            Rows: { Row: [line('Prints', '912.00')] },
            Summary: line('Total Income', '912.00'),
          },
          { Summary: line('Net Income', '640.00') },
        ],
      },
    })
  }

  return {
    contents: { invoices },
    hosts: {
      'appcenter.intuit.com': (request) =>
        answerSignIn(request, {
          vendor: 'QuickBooks',
          refreshes: () => 'renewed',
          extra: { realmId: COMPANY },
        }),
      'quickbooks.api.intuit.com': answer,
    } satisfies PlayedVendor['hosts'],
  }
}
