import type { AnalyticsProperties } from '../../core/analytics/analytics'
import type { UserCraft } from '../../core/models/user-craft'
import { bindCameraToPage } from '../../core/navigation/bind-camera-to-page'
import { route } from '../../core/navigation/route'
import { fetchOwnPhoto, withReviewStatus, type PostedCraft, saveUserCraft, withLink } from './api'
import { deleteCraft } from './delete-craft'
import { discardPhoto } from './discard-photo'
import { CraftPhotoPage } from './craft-photo-page'
import { CraftPhotoBloc } from './photo-bloc'

export interface CraftPhotoArguments {
  readonly ideaId: string
  readonly ideaName: string
  readonly ideaImageUrl: string
  /** Properties of the analytics event that is sent when the photo is posted. */
  readonly report?: AnalyticsProperties
}

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/takeCraftPhotoScreen': CraftPhotoArguments
  }
  interface PageResults {
    /** The posted photo, unless the user has left without one. */
    '/takeCraftPhotoScreen': UserCraft
  }
}

export const craftPhotoRoute = route('/takeCraftPhotoScreen', {
  open: (services, args) => {
    const { ideaId, report } = args
    const { api, events, analytics, auth, config } = services
    const photo = new CraftPhotoBloc<PostedCraft>(services, {
      get key() {
        return `${auth.state.userId} idea ${ideaId}`
      },
      page: { name: '/takeCraftPhotoScreen', args },
      savedSound: 'posted',
      save: async (blob, onUploadProgress) => {
        const craft = await saveUserCraft(api, ideaId, blob, onUploadProgress)
        if (report) analytics.logAnalyticsEvent('building_result_publish_tapped', report)
        events.send('UserCraftsChanged', {})
        events.send('CraftsUpdated', { posts: [craft] })
        return withLink(config, craft)
      },
      findSaved: () => fetchOwnPhoto(services, ideaId),
      discard: (key) => discardPhoto(services, key),
      remove: ({ craft }) => deleteCraft(services, craft.id),
    })
    photo.onClose(
      events.on('CraftsUpdated', ({ posts }) =>
        photo.updateSaved((saved) => withReviewStatus(config, saved, posts)),
      ),
    )
    bindCameraToPage(photo, '/takeCraftPhotoScreen', services)
    void photo.opened()
    return { photo }
  },
  page: CraftPhotoPage,
})
