import type { IdeaSummary } from '../../../../core/models/idea'
import { useNavigator } from '../../../../core/navigation/navigator'
import { type BusyWith, Cell, FinalCell, MenuButton, openActionMenu, worked } from '../../../../design-system'
import { text } from '../../../../l10n'
import { report } from '../../../community'
import { deleteIdea, reportIdea } from '../api'
import type { IdeaPageBloc, IdeaPageServices } from '../idea-page-bloc'

/** What can be done with an idea that a user has sent in: they take it back, others report it. */
export function IdeaMenu({ page, idea }: { page: IdeaPageBloc; idea: IdeaSummary }) {
  const navigator = useNavigator()
  const { services } = page
  const isOwn = !!idea.author?.isCurrentUser

  const open = async (busyWith: BusyWith) => {
    if (!(await openIdeaActions(idea.name, isOwn))) return
    if (!isOwn) {
      // Whatever led here may show more of what was reported.
      if (await reportSentIdea(services, idea, busyWith)) navigator.popToFirst()
    } else if (await busyWith(worked(deleteIdea(services, idea.id)))) navigator.pop()
  }

  return <MenuButton size={32} onPointerDown={() => services.abuseReports.reportExpected()} onOpen={open} />
}

function openIdeaActions(name: string, isOwn: boolean): Promise<true | undefined> {
  const t = text()
  return openActionMenu<true>(
    (close) =>
      isOwn ? (
        <FinalCell icon="delete-m" tone="red" onClick={() => close(true)}>
          {t('Delete idea')}
        </FinalCell>
      ) : (
        <Cell icon="report_m" onClick={() => close(true)}>
          {t('Report')}
        </Cell>
      ),
    { label: name },
  )
}

function reportSentIdea(
  services: IdeaPageServices,
  { id, imageUrl, author }: IdeaSummary,
  busyWith: BusyWith,
): Promise<boolean> {
  const reported = {
    imageUrl,
    author,
    send: (reason: string) => reportIdea(services, id, reason),
    hide: () => services.events.send('IdeaHidden', { id }),
    question: "What's wrong with this idea?",
    promise: "You won't see this idea any more",
    gone: 'This idea is no longer here',
  } as const
  return report(services, reported, busyWith)
}
