/*
 * Captures the set pages, first without any sets and then with up to five from one theme. The sets
 * are added by direct requests instead of taps, which needs no labels in the language of the
 * device.
 */
import { GetCatalogTheme } from '../src/features/collection/operations.generated'
import { UpdatePoMUserSetCount } from '../src/features/ideas/idea-page/operations.generated'
import { GetCatalogThemesFast } from '../src/features/ideas/search/operations.generated'
import { devices, screens } from './screens'

screens(
  'sets',
  async ({ app, takeScreenshot }) => {
    await app.open()
    await app.openPage('/collection_sets', {})
    await takeScreenshot('sets/none')
    const { themes } = await app.request(GetCatalogThemesFast, { width: 327 })
    // Takes whichever theme the catalog lists first, so no id is fixed here. An empty catalog
    // stops the test at this line.
    const { id, name } = themes![0]!
    const theme = { themeName: name!, cursor: '', pageSize: 32, width: 300 }
    const { rbr_theme } = await app.request(GetCatalogTheme, theme)
    for (const set of rbr_theme!.sets!.edges!.slice(0, 5))
      await app.request(UpdatePoMUserSetCount, { set_num: set!.set_num!, set_count: 1 })
    await app.openPage('/collection_sets', {})
    await takeScreenshot('sets/own')
    await app.openPage('/collection_theme', { id, name: name! })
    await takeScreenshot('sets/theme')
    await app.openPage('collection_bricks', {})
    await takeScreenshot('sets/bricks')
  },
  devices.inTwoLanguages,
)
