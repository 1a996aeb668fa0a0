import { useEffect } from 'react';
import { hasPageBridge } from '#page-services/page-bridge';
import '#ui-kit/transparent-page.css';
import { showPage } from '#ui-kit/layout/show-page.tsx';
import { runExportJob } from './run-export-job';

/** Page of a hidden window that runs a single export. Renders nothing. */
function ExportRunnerPage() {
  useEffect(() => {
    const jobId = new URLSearchParams(location.search).get('jobId');
    if (!jobId || !hasPageBridge()) return;
    const run = new AbortController();
    void runExportJob(jobId, run);
    return () => run.abort();
  }, []);
  return null;
}

showPage(<ExportRunnerPage />);
