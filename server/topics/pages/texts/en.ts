import type { SiteTexts } from './texts'

export const en: SiteTexts = {
  articles: {
    eula: {
      title: 'License agreement',
      lead: 'The rules for using Stavlin, on one page.',
      sections: [
        [
          'You may',
          'Use the app for as long as you like, for yourself, with your family, at school or in a club. It costs nothing.',
        ],
        [
          'What is yours stays yours',
          'Your photos, designs and scans belong to you. By posting a photo or submitting an idea you allow this app to show it to everybody who uses the same Stavlin server. Delete the photo or your account, and that permission ends.',
        ],
        [
          'Please don’t',
          'Post what isn’t yours, disturb other builders, or try to get at their scans and accounts. The community guidelines say more. Whoever runs the server may hide such posts and bar such accounts.',
        ],
        [
          'No promises',
          'The app recognises bricks well, but not perfectly, and comes as it is. Check the part list before you order parts by it. Small parts can be swallowed: keep them away from small children.',
        ],
        [
          'The end',
          'You can stop at any time: delete your account in the settings, and all your data goes with it.',
        ],
      ],
    },
    'privacy-policy': {
      title: 'Privacy policy',
      lead: 'Everything is kept on the server that runs Stavlin, and nothing is sold.',
      sections: [
        [
          'What is kept',
          'Photos of your bricks and the parts found in them. Your user name, country and profile picture. If you sign in, your e-mail address. Your posts, designs, likes, follows and solved puzzles. Your answers to our questions.',
          'To find mistakes, the app also notes which screens you open, what you do there and what went wrong. These notes are kept on the same server. They are deleted when they grow old, and within a day after you delete your account.',
          'Your browser keeps a cookie, by which the server knows your phone again.',
        ],
        [
          'Who sees it',
          'Everybody who uses the same Stavlin server sees your name, picture, country, posts and designs, whom you follow, how many parts you have collected, and your solved puzzles.',
          'Your scans are seen by you alone, unless you hand them over or share a preview link.',
          'Whoever runs the server can read everything that lies on it.',
          'Notifications, if you allow them, reach your phone encrypted, through the service of your browser’s maker.',
        ],
        [
          'Photos',
          'Photos lose their hidden details, such as the place where they were taken, before they are stored. The bricks in them are recognised on the server, too.',
        ],
        [
          'Your choice',
          'Delete a scan, a photo or a post at any time, and it is gone. Account → Delete account removes everything that belongs to you.',
        ],
      ],
    },
    'community-guidelines': {
      title: 'Community guidelines',
      lead: 'This is a place for builders of every age. Five things keep it a good one.',
      sections: [
        [
          'Show what you built',
          'A photo belongs to the idea that it was built from. Changed it on the way? Even better.',
        ],
        [
          'Take the photo yourself',
          'Pictures from the web or from somebody else’s profile don’t belong here.',
        ],
        [
          'Keep people out of it',
          'No faces, addresses or school names, your own included. Your bricks are the stars.',
        ],
        ['Be kind', 'Nothing hateful, violent, sexual or frightening, and no advertising.'],
        [
          'Report what doesn’t belong',
          'Open the menu of the post and choose “Report”. You won’t see it again, and whoever runs the server can read your report. You can also block everything that a person posts.',
        ],
      ],
    },
    about: {
      title: 'About Stavlin',
      lead: 'Spread your bricks, take a photo, build something new.',
      sections: [
        [
          'How it works',
          'Stavlin finds the bricks in your photo and shows what you can build from them, with instructions page by page.',
          'Keep sorted piles as pockets, and they all count together. More bricks, more ideas.',
        ],
        [
          'All on one server',
          'The app, its catalogue and the recognition of bricks run on one computer, without a cloud. It works without the internet, too.',
        ],
        [
          'Made by builders',
          'Every model was designed brick by brick, and every picture shows exactly the bricks you need.',
        ],
      ],
    },
    errors: {
      title: 'When a brick is wrong',
      lead: 'Recognition is good, but not perfect. This helps.',
      sections: [
        [
          'A better photo',
          'Spread the bricks so that none lies on another. Use a plain surface in a colour that your bricks don’t have.',
          'Soft, even light is best. Hold the phone flat above the pile, with all bricks in the picture.',
        ],
        [
          'The wrong part or colour',
          'Hold the brick and change its shape or colour. The best guesses come first.',
        ],
        ['A brick was missed', 'Open the review of the scan and draw a box around it.'],
        ['That’s not a brick', 'Remove it from the pile. It no longer counts for any idea.'],
        [
          'Hard cases',
          'Transparent, printed and very small parts are the hardest. Turn bricks so that their studs can be seen: a brick lying on its side often looks like another one.',
        ],
      ],
    },
  },
  classes: { title: 'Parts the app knows', lead: 'These parts are recognised in a photo.' },
  submit: {
    title: 'Submit an idea',
    lead: 'Show us something that you designed yourself. It appears among the ideas in your profile.',
    name: 'What is it called?',
    photo: 'Photo of your design',
    photoHint: 'Choose a photo',
    genre: 'What kind of thing is it?',
    partCount: 'How many parts does it have?',
    notes: 'Anything that builders should know?',
    send: 'Submit',
    thanks: 'Thank you!',
    thanksLead: 'Your idea is now in your profile.',
    another: 'Submit another one',
    signIn: 'Open the app once on this device, then come back: the idea needs to know whose it is.',
    badPhoto: 'This photo can’t be read. Please choose another one.',
    largePhoto: 'This photo is too large: 20 MB at most. Please choose another one.',
    incomplete: 'Please add a name and a photo.',
    failed: 'That didn’t work. Please try again.',
  },
  survey: {
    start: 'Take the survey',
    title: 'How do you like Stavlin?',
    lead: 'Two questions of our own, one minute. Your answers stay on the server that runs Stavlin.',
    liking: 'How much fun is building with it?',
    marks: ['None', 'A little', 'Okay', 'Good', 'Great'],
    missing: 'What would make it better?',
    send: 'Send',
    thanks: 'Thank you!',
    thanksLead: 'Your answer is saved.',
  },
  offer: {
    title: 'Scans to look at',
    scans: 'Scans',
    parts: 'Parts',
    lead: 'Somebody is showing you their bricks.',
    gone: 'Nothing here any more',
    goneLead: 'These scans have been handed over or taken back.',
  },
  signIn: {
    title: 'Sign in to Stavlin',
    lead: (provider) =>
      `${provider} isn’t connected here. Use an e\u2011mail address and a password just for Stavlin, not your ${provider} one. Both are kept by the server that runs Stavlin.`,
    email: 'E-mail address',
    password: 'Password (at least 8 characters)',
    agree: 'Agree and continue',
    wrong: 'This address has another password, or one of the two isn’t complete.',
    done: 'Back to your bricks',
    doneLead: 'You can close this window.',
    failed: 'That didn’t work',
    failedLead: 'Go back to the app and try again.',
  },
  openApp: 'Open the app',
}
