import type { Page } from '@playwright/test'
import type { UserPartsDataQuery } from '../src/core/api/types.generated'
import { forgetAnswers, screens } from './screens'

type Scan = NonNullable<NonNullable<UserPartsDataQuery['user_parts_data']>['current_scan']>

screens('workshop', async ({ app, page, show }) => {
  await app.open()
  await app.tabBar.getByRole('button').first().tap()
  await show('workshop/empty')
  await app.havePile()
  await changeScan(page, { scan_date: new Date(Date.now() - 2 * 86_400_000).toISOString() })
  await app.reload()
  await show('workshop/scan')
  await changeScan(page, { is_demo: true })
  await app.reload()
  await show('workshop/demo')

  await page.route('/graphql', (route) =>
    isAboutParts(route.request().postDataJSON()) ? route.abort() : route.fallback(),
  )
  await forgetAnswers(page)
  await app.reload()
  await show('workshop/error')
  await page.route('/graphql', (route) =>
    isAboutParts(route.request().postDataJSON()) ? undefined : route.fallback(),
  )
  await app.reload()
  await show('workshop/loading')
})

const isAboutParts = ({ operationName }: { operationName: string }) => operationName === 'UserPartsData'

async function changeScan(page: Page, change: Partial<Scan>): Promise<void> {
  await page.route('/graphql', async (route) => {
    if (!isAboutParts(route.request().postDataJSON())) return route.fallback()
    const response = await route.fetch()
    const answer = (await response.json()) as { data: UserPartsDataQuery }
    Object.assign(answer.data.user_parts_data?.current_scan ?? {}, change)
    await route.fulfill({ response, json: answer })
  })
}
