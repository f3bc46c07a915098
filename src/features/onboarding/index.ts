export { openNotificationPrompt } from './notifications/notification-prompt'
