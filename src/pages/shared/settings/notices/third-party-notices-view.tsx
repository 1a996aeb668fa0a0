/*
 * Shows the parsed third-party notices as a list and, on request, the web engine's own notices in
 * a frame that replaces the list. Both texts come from the page bridge through useAnswer, where
 * undefined is shown as loading and null as a failure. The engineView state decides which of the
 * two is visible and whether the engine's notices are requested at all.
 */
import { ArrowLeft, ExternalLink } from 'lucide-react';
import { useMemo, useState } from 'react';
import { offeredBridge } from '#page-services/page-bridge';
import { openExternalLink } from '#page-services/window/external-links';
import { Divider } from '#ui-kit/layout/divider.tsx';
import { SettingsLinkButton } from '../settings-rows';
import { useAnswer } from '../use-answer';
import { parseThirdPartyNotices, type ThirdPartyNoticeSection } from './parse-third-party-notices';
import styles from './third-party-notices-view.module.css';

const WEB_ENGINE = 'Chromium';

/**
 * Accepts only a single string, which is why callers build mixed text with template literals.
 */
const Muted = ({ children }: { children: string }) => <p className={styles.muted}>{children}</p>;

const NoticeLink = ({ address }: { address: string }) => (
  <button type="button" className={styles.link} onClick={() => openExternalLink(address)}>
    {address}
    <ExternalLink size={12} />
  </button>
);

function NoticeField({
  caption,
  value,
  isLink = false,
}: {
  caption: string;
  value: string | undefined;
  isLink?: boolean;
}) {
  // Parsed fields can be undefined, so a section without a license text, for example, shows no
  // caption for it.
  if (!value) return null;
  return (
    <div className={styles.field}>
      <span className={styles.caption}>{caption}</span>
      {isLink ? <NoticeLink address={value} /> : value}
    </div>
  );
}

/**
 * Paragraphs are keyed by position because two of them may have the same text.
 */
const Notice = ({ title, description, source, license, licenseText }: ThirdPartyNoticeSection) => (
  <article className={styles.notice}>
    <h3>{title}</h3>
    {[...description.entries()].map(([place, paragraph]) => (
      <Muted key={place}>{paragraph}</Muted>
    ))}
    <NoticeField caption="Source" value={source} isLink />
    <NoticeField caption="License" value={license} />
    <NoticeField caption="License text" value={licenseText} isLink />
  </article>
);

function WebEngineNotices({ html, onBack }: { html: string | null | undefined; onBack: () => void }) {
  if (html === undefined) return <Muted>{`Loading ${WEB_ENGINE} notices...`}</Muted>;
  if (html === null) return <Muted>{`${WEB_ENGINE} notices could not be loaded.`}</Muted>;
  // The sandbox allows popups but no scripts, so the HTML is displayed without running code, while
  // links that open a new window still work.
  return (
    <div className={styles.engine}>
      <button type="button" className={styles.link} onClick={onBack}>
        <ArrowLeft size={14} />
        Third-party notices
      </button>
      <iframe
        className={styles.frame}
        title={`${WEB_ENGINE} third-party notices`}
        sandbox="allow-popups"
        srcDoc={html}
      />
    </div>
  );
}

export function ThirdPartyNoticesView() {
  // Going back sets "closed" rather than "unopened", so the loader passed to useAnswer stays the
  // same after the first visit.
  const [engineView, setEngineView] = useState<'unopened' | 'open' | 'closed'>('unopened');
  const [text] = useAnswer(offeredBridge().getThirdPartyNotices);
  // Loads the notices of the web engine only on request, because they have several megabytes.
  const [engineHtml] = useAnswer(engineView === 'unopened' ? undefined : offeredBridge().getWebEngineNotices);
  // Hooks must run before the early returns below, so a missing text is parsed as an empty one,
  // which gives no sections.
  const sections = useMemo(() => parseThirdPartyNotices(text ?? ''), [text]);

  if (text === undefined) return <Muted>Loading notices...</Muted>;
  if (text === null) return <Muted>Third-party notices could not be loaded.</Muted>;
  if (engineView === 'open') return <WebEngineNotices html={engineHtml} onBack={() => setEngineView('closed')} />;
  return (
    <div className={styles.list}>
      <h2 className={styles.heading}>Acknowledgements</h2>
      <Muted>Lumarek includes the third-party open-source software, model, and font assets listed below.</Muted>
      <Divider tone="soft" />
      <div>
        <SettingsLinkButton onClick={() => setEngineView('open')}>View {WEB_ENGINE} notices</SettingsLinkButton>
      </div>
      {[...sections.entries()].map(([place, section]) => (
        <Notice key={place} {...section} />
      ))}
    </div>
  );
}
