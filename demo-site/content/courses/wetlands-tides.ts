/*
 * Adds an old-style lesson about tides as a resource of many files. The texts are written here by
 * path, then split into folder and name and turned into bytes; only the PDF comes from disk. The
 * pages lean on one another: the frameset loads menu and lesson, the lesson's script reads the
 * XML, and the small window takes its title from the frameset through its opener.
 */
import { resources } from '../activities/resource';
import { COURSES } from '../courses';

/** What a lesson of its time is made of: frames, its own windows, texts in an old encoding, and scripts that wait for files. */
const PAGES = {
    'index.htm': `<html><head><title>The tides at Büsum</title></head>
        <frameset rows="60,*"><frame name="menu" src="menü.htm"><frame name="main" src="page%20%231.htm"></frameset>
        </html>`,
    'menü.htm': `<title>Menu</title>
        <a href="page%20%231.htm" target="main">Lesson</a>
        <a href="table.htm" target="main">Table</a>
        <a href="#" onclick="open('words.htm', 'words', 'width=300,height=200'); return false">Words</a>`,
    'page #1.htm': `<title>Lesson</title><script src="lesson.js"></script>
        <body onunload="leave()"><script>writeLesson();</script>`,
    'lesson.js': `var request = new XMLHttpRequest();
        request.open('GET', 'data/times%20%231.xml', false);
        request.send(null);
        var times = request.responseXML;

        function writeLesson() {
            document.write('<h1>Ebb und Flut für Anfänger</h1>');
            document.write('<p>High water at ' + times.getElementsByTagName('high')[0].firstChild.data + '</p>');
            document.write('<p>Read before: ' + (localStorage.getItem('read') || 0) + '</p>');
        }

        function leave() {
            localStorage.setItem('read', Number(localStorage.getItem('read') || 0) + 1);
        }`,
    'data/times #1.xml': `<?xml version="1.0" encoding="iso-8859-1"?><times place="Büsum"><high>06:42</high></times>`,
    'table.htm': `<title>Table</title><h1>Table</h1>
        <embed src="table.pdf" type="application/pdf" width="100%" height="300">
        <iframe src="http://localhost:8101/demo" title="The weather now"></iframe>`,
    'words.htm': `<title>Words</title><p>Ebb: the water goes. Flood: it comes.</p>
        <script>document.write('<p>For the lesson: ' + opener.parent.document.title + '</p>');</script>`,
};

// "data/times #1.xml" becomes "times #1.xml" in /data/, while the links write it as
// "times%20%231.xml". No other folder is split off. The texts are stored as latin1, one byte a
// character, which suits the ü and the encoding the XML declares; a character beyond that range,
// such as a curly quote, would be spoilt.
resources.add(() => [
    {
        id: 90,
        course: COURSES.wetlands,
        section: 4,
        position: 7,
        name: 'The tides at Büsum',
        intro: '<p>A lesson from 1999, and still right.</p>',
        files: [
            ...Object.entries(PAGES).map(([path, text]) => ({
                filepath: path.startsWith('data/') ? '/data/' : '/',
                filename: path.replace('data/', ''),
                content: Buffer.from(text, 'latin1'),
            })),
            { filename: 'table.pdf', content: 'documents/plant-list.pdf' },
        ],
    },
]);
