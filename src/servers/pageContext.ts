import { EDITOR_URL } from '../requests/outsideServices';
import type { SecurityRecord } from '../signIn/securityRecord';

const MANUAL_SECTION = {
  urlName: 'manual',
  name: 'Manual',
  alias: 'Manuals',
  code: 'MANUAL',
  icon: 'fa fa-fw fa-area-chart',
  position: '1',
  status: 'active',
  type: 'cmsType',
  validationType: 'cmsType',
  addToLearn: 'yes',
  addToMobile: 'no',
  addToCompetition: 'no',
  recycled: false,
  created: '2019-11-07T10:18:59.642Z',
  updated: '2020-07-09T19:25:55.806Z',
  recycledAt: '2019-11-08T07:58:59.644Z',
  id: 'manual',
  ownerId: '',
  createdBy: '',
  updatedBy: '',
  recycledBy: '',
};

/** What the editor page starts with. */
export function createPageContext(security: SecurityRecord | null, localDev: boolean) {
  return {
    baseUrl: `${EDITOR_URL}/`,
    pageId: 'editor',
    device: {
      type: 'desktop',
      model: '',
      isDesktop: true,
      isPhone: false,
      isTablet: false,
      isTv: false,
      isBot: false,
      isCar: false,
      android: false,
      iPhone: false,
      opera: false,
      windows: false,
      isMobileDevice: false,
      platformId: 'desktop',
      platformCSSListId: 'desktop',
    },
    siteSettings: {
      emailVerificationRequired: true,
      googleAnalyticsId: '',
      homeVideoYoutubeId: '',
      myMiniFactoryObjectsOfWeek: '',
      myMiniFactoryPublicKey: '',
      navigation_hideBlog: false,
      userProfile_enableLearnSection: false,
    },
    params: { cmsTypes: [MANUAL_SECTION] },
    socialSettings: { facebook: { clientId: '', apiVersion: 'v8.0' }, google: { clientId: '' } },
    siteBanner: {
      visible: false,
      desktopImage: '',
      mobileImage: '',
      altText: '',
      clickUrl: '',
      buttonColor: '',
      buttonBackgroundColor: '',
    },
    security,
    ...(localDev && { desktopContext: { localDev: true } }),
  };
}
