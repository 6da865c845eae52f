/*
 * Adds three SCORM packages to the wetlands course, each zipped from a map of paths to bytes. The
 * first map is read from a folder of assets while this module loads, so a missing folder stops the
 * import; the other two are written out here as text and become buffers just before they are
 * zipped. Their pages reach the player in different ways: the drill climbs from its frame through
 * the parents until it finds an API, and the first aid lesson starts that climb at the window that
 * opened it.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { SCORM_FORCED_ATTEMPTS } from '../../../src/core/site-protocol/scorm';
import { createZip } from '../../kit/zip';
import { scorms } from '../activities/scorm';
import { COURSES } from '../courses';

/** A course of a company: it saves when it is closed, reads its questions standing still, and its names are what they are. */
const SAFE_ON_THE_WATER = readFolder(join(import.meta.dirname, '../assets/safe-on-the-water'));

/** As such things were made when browsers had no tabs. */
const FIRE_DRILL = {
    'index.htm': `<html><head><title>Fire drill</title></head><frameset rows="48,*">
        <frame src="top.htm" scrolling="no"><frame src="%C3%9Cbung%20%231.htm" name="main"></frameset></html>`,
    'top.htm': '<html><body bgcolor="#8b0000" text="white"><b>Fire drill</b></body></html>',
    'Übung #1.htm': `<html><head><meta http-equiv="Content-Type" content="text/html; charset=iso-8859-1">
        <script>
            for (var page = window, api = null; !(api = page.API) && page != page.parent; page = page.parent);
            api.LMSInitialize("");
            var times = Number(api.LMSGetValue("cmi.suspend_data")) + 1;
            function leave() {
                api.LMSSetValue("cmi.suspend_data", times);
                api.LMSSetValue("cmi.core.exit", "suspend");
                api.LMSSetValue("cmi.core.lesson_status", "incomplete");
                api.LMSFinish("");
            }
        </script></head><body onunload="leave()"><h1>Übung 1: Who goes last?</h1><script>
            document.write("<p>" + api.LMSGetValue("cmi.core.student_name") + ", visit " + times + "</p>");
        </script></body></html>`,
};

/** Its pages open windows, and save by way of the page that has opened them. */
const FIRST_AID = {
    'start.htm': `<html><head><title>First aid</title></head><body onload="start()"><script>
        function start() {
            var lesson = window.open("lesson.htm" + location.search, "lesson", "width=800,height=600");
            document.getElementById("state").innerHTML = lesson ? "The lesson has a window of its own." : "Allow pop-ups!";
        }
        </script><p id="state"></p><button onclick="start()">Open it again</button></body></html>`,
    'lesson.htm': `<html><head><title>First aid</title><script>
        function find(page) {
            while (!page.API && page.parent != page) page = page.parent;
            return page.API;
        }
        var api = window.opener && find(window.opener);
        api.LMSInitialize("");
        api.LMSSetValue("cmi.core.lesson_status", "incomplete");
        function end() {
            api.LMSSetValue("cmi.core.lesson_status", "completed");
            api.LMSFinish("");
            window.close();
        }
        </script></head><body><h1>Somebody is hurt</h1><script>
            document.write("<p>You are " + decodeURIComponent(location.search.slice(1)) + ". Call for help first.</p>");
        </script><button onclick="end()">I know</button></body></html>`,
};

// Each launch has to be a path inside its own zip, and the prerequisite CAST_OFF has to be the
// identifier of another part. The drill is written as Latin-1 because its page declares that
// charset: Ü is one byte there and two in UTF-8. Its frame spells the file name in percent signs,
// since a bare # would begin a fragment. The drill counts visits in suspend_data, so a stored 2
// makes the next visit 3. In first aid the parameters travel by way of start.htm to the lesson:
// ?in%20the%20boat ends up as “You are in the boat”.
scorms.add(() => [
    {
        id: 1,
        course: COURSES.wetlands,
        section: 4,
        name: 'Safe on the water',
        intro: '<p>Twenty minutes, then you may come in the boat. It also works where there is no signal.</p>',
        completion: { completionstatusrequired: 1 },
        grade: 100,
        forcenewattempt: SCORM_FORCED_ATTEMPTS.NEVER,
        reference: 'safe-on-the-water.zip',
        files: [{ filearea: 'package', filename: 'safe-on-the-water.zip', content: createZip(SAFE_ON_THE_WATER) }],
        parts: [
            { identifier: 'CAST_OFF', title: 'Before you cast off', launch: 'course/cast-off.html' },
            { identifier: 'KNOT', title: 'One knot', launch: 'course/knot.html', isAsset: true },
            {
                identifier: 'CHECK',
                title: 'Check yourself',
                launch: 'course/check.html',
                prerequisites: 'CAST_OFF',
                masteryScore: 80,
            },
        ],
    },
    {
        id: 2,
        course: COURSES.wetlands,
        section: 4,
        name: 'Fire drill',
        reference: 'FIRE.ZIP',
        files: [
            {
                filearea: 'package',
                filename: 'FIRE.ZIP',
                content: createZip(
                    Object.fromEntries(
                        Object.entries(FIRE_DRILL).map(([path, text]) => [path, Buffer.from(text, 'latin1')]),
                    ),
                ),
            },
        ],
        parts: [{ identifier: 'DRILL', title: 'Fire drill', launch: 'index.htm' }],
    },
    {
        id: 3,
        course: COURSES.wetlands,
        section: 4,
        name: 'First aid',
        reference: 'first-aid.zip',
        files: [
            {
                filearea: 'package',
                filename: 'first-aid.zip',
                content: createZip(
                    Object.fromEntries(Object.entries(FIRST_AID).map(([path, text]) => [path, Buffer.from(text)])),
                ),
            },
        ],
        organizations: [
            { identifier: 'RIVER', title: 'On the river' },
            { identifier: 'OFFICE', title: 'In the office' },
        ],
        parts: [
            { identifier: 'BOAT', title: 'In the boat', launch: 'start.htm', parameters: '?in%20the%20boat' },
            { identifier: 'BANK', title: 'On the bank', launch: 'start.htm', parameters: '?on%20the%20bank' },
            {
                organization: 'OFFICE',
                identifier: 'DESK',
                title: 'At your desk',
                launch: 'start.htm',
                parameters: '?at%20your%20desk',
            },
        ],
    },
]);

/**
 * Walks through the folder with its subfolders and gives back the content of each file under its
 * path inside the folder. Directories are dropped, because reading one would throw; a file that
 * can't be read throws as well. It is a function declaration, so the constant near the top can
 * call it before this line.
 */
function readFolder(folder: string): Record<string, Buffer> {
    return Object.fromEntries(
        readdirSync(folder, { recursive: true, withFileTypes: true })
            .filter(entry => entry.isFile())
            .map(({ parentPath, name }) => join(parentPath, name))
            // Their makers like names that are no addresses.
            .map(path => [path.slice(folder.length + 1).replace('questions', 'questions #1'), readFileSync(path)]),
    );
}
