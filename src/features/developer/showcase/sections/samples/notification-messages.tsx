import { Icon, MessageCard, PrimaryButton } from '../../../../../design-system'
import type { Section } from '../../section'
import styles from '../../showcase.module.css'

const header = { picture: <Icon name="social-google" size={36} />, title: 'Header', text: 'Body text' }
const tooLong = 'Too long text labelToo long text labelToo long text label'
const hidden = {
  title: 'Visible only for me',
  text: 'These photos are hidden from your public profile now. They will be kept here until 1 January 2024. What would you like to do with them?',
}

export const notificationMessages: Section = {
  title: 'StavlinNotificationMessage',
  view: () => (
    <div className={styles.spaced}>
      <MessageCard {...header}>
        <Buttons action="Action" refusal="Close" />
      </MessageCard>
      <MessageCard {...header}>
        <Buttons action={tooLong} refusal={tooLong} />
      </MessageCard>
      <MessageCard
        picture={<Icon name="notification_box_ic" />}
        title="Keep your data forever"
        text="Your sets, saved ideas, and gallery will be stored and synced across your devices"
      >
        <Buttons action="Sign in" refusal="Later" />
      </MessageCard>
      <MessageCard {...hidden}>
        <Buttons action="Publish them all" refusal="Or download" />
      </MessageCard>
      <MessageCard {...hidden} onClose={() => {}}>
        <Buttons action="Publish them all" />
      </MessageCard>
    </div>
  ),
}

function Buttons({ action, refusal }: { action: string; refusal?: string }) {
  return (
    <>
      <PrimaryButton size="s">{action}</PrimaryButton>
      {refusal && (
        <PrimaryButton size="s" tone="ink">
          {refusal}
        </PrimaryButton>
      )}
    </>
  )
}
