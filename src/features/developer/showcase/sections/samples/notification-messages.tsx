import { Icon, MessageCard } from '../../../../../design-system'
import type { Section } from '../../section'
import styles from '../../showcase.module.css'

const nothing = () => {}
const header = { picture: <Icon name="social-google" size={36} />, title: 'Header', text: 'Body text' }
const tooLong = 'Too long text labelToo long text labelToo long text label'
const hidden = {
  isPlain: true,
  title: 'Visible only for me',
  text: 'These photos are hidden from your public profile now. They will be kept here until 1 January 2024. What would you like to do with them?',
  action: 'Publish them all',
}

export const notificationMessages: Section = {
  title: 'StavlinNotificationMessage',
  view: () => (
    <div className={styles.parted}>
      <MessageCard {...header} action="Action" onAction={nothing} refusal="Close" onRefusal={nothing} />
      <MessageCard {...header} action={tooLong} onAction={nothing} refusal={tooLong} onRefusal={nothing} />
      <MessageCard
        picture={<Icon name="notification_box_ic" />}
        title="Keep your data forever"
        text="Your sets, saved ideas, and gallery will be stored and synced across your devices"
        action="Sign in"
        onAction={nothing}
        refusal="Later"
        onRefusal={nothing}
      />
      <MessageCard {...hidden} onAction={nothing} refusal="Or download" onRefusal={nothing} />
      <MessageCard {...hidden} onAction={nothing} />
    </div>
  ),
}
