import { execFileSync } from 'node:child_process';
import type { GeneratedFiles } from '../generate';

/** Notes which sources the build is made of. A copy without its history has no revision. */
export default function generateBuildRecord(root: string): GeneratedFiles {
    const [lastCommitHash, seconds] = readLastCommit(root);

    return { 'build.json': JSON.stringify({ lastCommitHash, compilationTime: Number(seconds) * 1000 }) };
}

function readLastCommit(root: string): string[] {
    try {
        return execFileSync('git', ['log', '-1', '--format=%H %ct'], {
            cwd: root,
            encoding: 'utf8',
            stdio: ['ignore', 'pipe', 'ignore'],
        })
            .trim()
            .split(' ');
    } catch {
        return ['0'.repeat(40), '0'];
    }
}
