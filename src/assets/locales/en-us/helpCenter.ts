import type { LocaleModule } from '../types'

export default {
  message: {
    helpCenter: {
      feedback: {
        typePlaceholder: 'Select a feedback type',
        contentPlaceholder: 'Please enter your question or comment',
        clckDragUpload: 'Click or drag to upload',
        uploadRule:
          'Supported Formats: jpg/png; Size Limit: ≤ 2MB per image; Maximum Uploads: 9 images',
        contactInfoPlaceholder: 'Enter your cellphone number/WeChat/Email, etc.',
        submiting: 'Submitting',
        featureQuestion: 'Function Issues',
        EffectQuestion: 'Performance Issues',
        productSuggestion: 'Product Advice',
        otherQuestion: 'Other Issues',
        imgFormatWarn: 'Only JPG and PNG formats are supported.',
        imgSizeWarn: 'Each image cannot exceed {size} MB.',
        imgCountWarn: 'Maximum Uploads: {count} images',
        textLengthWarn: 'Word Limit Reached',
        feedbackSuccess: 'Submitted. Thank you for your feedback',
        title: 'User Feedback',
        type: 'Feedback Type:',
        content: 'Description:',
        uploadImg: 'Images:',
        concatInfo: 'Contact Information:',
        submit: 'Submit',
      },
    },
  },
} satisfies LocaleModule
