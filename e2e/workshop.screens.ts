import type { Page } from '@playwright/test'
import type { UserPartsDataQuery } from '../src/core/api/types.generated'
import { clearCachedResponses, screens } from './screens'

type Scan = NonNullable<NonNullable<UserPartsDataQuery['user_parts_data']>['current_scan']>

screens('workshop', async ({ app, page, takeScreenshot }) => {
  await app.open()
  await app.tabBar.getByRole('button').first().tap()
  await takeScreenshot('workshop/empty')
  await app.seedPile()
  await overrideScan(page, { scan_date: new Date(Date.now() - 2 * 86_400_000).toISOString() })
  await app.reload()
  await takeScreenshot('workshop/scan')
  await overrideScan(page, { is_demo: true })
  await app.reload()
  await takeScreenshot('workshop/demo')

  await page.route('/graphql', (route) =>
    isUserPartsRequest(route.request().postDataJSON()) ? route.abort() : route.fallback(),
  )
  await clearCachedResponses(page)
  await app.reload()
  await takeScreenshot('workshop/error')
  await page.route('/graphql', (route) =>
    isUserPartsRequest(route.request().postDataJSON()) ? undefined : route.fallback(),
  )
  await app.reload()
  await takeScreenshot('workshop/loading')
})

const isUserPartsRequest = ({ operationName }: { operationName: string }) => operationName === 'UserPartsData'

async function overrideScan(page: Page, change: Partial<Scan>): Promise<void> {
  await page.route('/graphql', async (route) => {
    if (!isUserPartsRequest(route.request().postDataJSON())) return route.fallback()
    const response = await route.fetch()
    const answer = (await response.json()) as { data: UserPartsDataQuery }
    Object.assign(answer.data.user_parts_data?.current_scan ?? {}, change)
    await route.fulfill({ response, json: answer })
  })
}
