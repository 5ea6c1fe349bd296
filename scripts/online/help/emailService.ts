import { Services } from '../../core/services';

/** Writes to the maker, or to the user. */
interface EmailService {
  /** Tells of no failure, and keeps nobody waiting. */
  sendMail(subject: string, html: string, receiver?: string): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    emailService: EmailService;
  }
}

Services.addFactory(
  'emailService',
  (): EmailService => ({
    sendMail(subject, html, receiver) {
      const { HttpService, authClient, referencesManager } = Services;
      HttpService.postJSON(
        referencesManager.resolvePrefixedUrl('~api/mail'),
        { subject, html, receiver },
        { auth: authClient },
      ).catch(() => {});
    },
  }),
);
