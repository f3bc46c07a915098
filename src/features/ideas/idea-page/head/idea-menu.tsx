import type { IdeaSummary } from '../../../../core/models/idea'
import { useNavigator } from '../../../../core/navigation/navigator'
import {
  type WithLoader,
  Cell,
  DestructiveCell,
  MenuButton,
  openActionMenu,
  tryWithToast,
} from '../../../../design-system'
import { getText } from '../../../../l10n'
import { openReportDialog } from '../../../community'
import { deleteIdea, reportIdea } from '../api'
import type { IdeaPageBloc, IdeaPageServices } from '../idea-page-bloc'

/** Menu of an idea that a user has submitted. Its author can delete it, other users can report it. */
export function IdeaMenu({ page, idea }: { page: IdeaPageBloc; idea: IdeaSummary }) {
  const navigator = useNavigator()
  const { services } = page
  const isOwn = !!idea.author?.isCurrentUser

  const open = async (withLoader: WithLoader) => {
    if (!(await openIdeaActions(idea.name, isOwn))) return
    if (!isOwn) {
      // Closes all pages of this tab except the first, because they may show the reported idea too.
      if (await reportSubmittedIdea(services, idea, withLoader)) navigator.popToFirst()
    } else if (await withLoader(tryWithToast(deleteIdea(services, idea.id)))) navigator.pop()
  }

  return <MenuButton size={32} onPointerDown={() => services.abuseReports.preloadReasons()} onOpen={open} />
}

function openIdeaActions(name: string, isOwn: boolean): Promise<true | undefined> {
  const t = getText()
  return openActionMenu<true>(
    (close) =>
      isOwn ? (
        <DestructiveCell icon="delete-m" tone="red" onClick={() => close(true)}>
          {t('Delete idea')}
        </DestructiveCell>
      ) : (
        <Cell icon="report_m" onClick={() => close(true)}>
          {t('Report')}
        </Cell>
      ),
    { label: name },
  )
}

function reportSubmittedIdea(
  services: IdeaPageServices,
  { id, imageUrl, author }: IdeaSummary,
  withLoader: WithLoader,
): Promise<boolean> {
  const reported = {
    imageUrl,
    author,
    send: (reason: string) => reportIdea(services, id, reason),
    hide: () => services.events.send('IdeaHidden', { id }),
    question: "What's wrong with this idea?",
    hiddenNotice: "You won't see this idea any more",
    goneNotice: 'This idea is no longer here',
  } as const
  return openReportDialog(services, reported, withLoader)
}
