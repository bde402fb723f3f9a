#include "previews/Html.h"

#include "media/Img.h"
#include "previews/PageLinks.h"
#include "support/TestWorld.h"

namespace Velmora {

namespace {

using HtmlTest = TestWorld;

TEST_F(HtmlTest, FormatEscapesTextsButNotTheMarkupThatItHasAlreadyFormatted) {
    // Format replaces each "{}" by the next value. Without escaping, this text would end the attribute "title" and run
    // a script. The braces in the text are no placeholder.
    const QString harmfulText = R"("><script>{}</script>&amp;)";
    const Html innerElement = Html::Format("<b>{}</b>", harmfulText);
    EXPECT_EQ(Html::Format(R"(<p title="{}">{}{}</p>)", harmfulText, innerElement, 7).ToString(),
              R"(<p title="&quot;&gt;&lt;script&gt;{}&lt;/script&gt;&amp;amp;">)"
              R"(<b>&quot;&gt;&lt;script&gt;{}&lt;/script&gt;&amp;amp;</b>7</p>)");
}

TEST_F(HtmlTest, MarkupFromOutsideKeepsOnlyHarmlessTagsAndWebAddresses) {
    // The agency writes its briefs in HTML. The program shows them as a part of its own pages, so their markup must not
    // run anything or change the rest of the page.
    const struct {
        const char* label;
        const char* markup;
        const char* expected;
    } cases[] = {
        {.label = "attributes are removed",
         .markup = "<P class=x onclick='go()'>A &amp; <B>b</B></P>",
         .expected = "<p>A &amp; <b>b</b></p>"},
        {.label = "open tags are closed", .markup = "<ul><li>open<br/>", .expected = "<ul><li>open<br></li></ul>"},
        // </p> is removed, </div> becomes a space, and </main> becomes visible text.
        {.label = "no tag can close an element of the program's page",
         .markup = "</p></div></main>x",
         .expected = " &lt;/main&gt;x"},
        {.label = "scripts become visible text",
         .markup = "<script>go()</script>",
         .expected = "&lt;script&gt;go()&lt;/script&gt;"},
        {.label = "comments and incomplete tags become visible text",
         .markup = "<!-- a --> 1 < 2 <b",
         .expected = "&lt;!-- a --&gt; 1 &lt; 2 &lt;b"},
        {.label = "links to web sites stay",
         .markup = "<a href='https://a.example/?x=1&amp;y=2' target=_top>a</a>",
         .expected = R"(<a href="https://a.example/?x=1&amp;y=2">a</a>)"},
        {.label = "links to scripts, commands and files become text",
         .markup = R"x(<a href="javascript:go()">a</a><a href="#vl:Delete:">b</a><a href="file:///bin/sh">c</a>)x",
         .expected = "abc"},
        {.label = "a quote in an address can't begin an attribute",
         .markup = R"(<img src='https://a.example/"onerror="go()' onerror=go()>)",
         .expected = R"x(<img src="https://a.example/%22onerror=%22go()" alt="">)x"},
        {.label = "pictures without a web address are removed, also those of the program itself",
         .markup = R"(<img src="/pictures/Small/1"><img src="velmora://app/x"><img data-src="https://a.example/">)",
         .expected = ""},
    };

    for (const auto& [label, markup, expected] : cases)
        EXPECT_EQ(Html::Sanitized(markup).ToString().toStdString(), expected) << label;
}

TEST_F(HtmlTest, PagesCanLoadTheCachedPicturesOfRecordsAndTheResourcesOfPages) {
    const QUuid id = QUuid::createUuid();
    const QString picture = QUrl(PageLinks::GetPictureAddress(ImgSize::Large, id, DateTime::Now())).path();
    EXPECT_EQ(PageLinks::GetLocalFileForUrlPath(picture), Img::GetFilePathForImage(ImgSize::Large, id, ImgType::jpg));
    EXPECT_EQ(PageLinks::GetLocalFileForUrlPath("/charts/lib/a.js"), Env::GetResourcePath("charts/lib/a.js"));
}

TEST_F(HtmlTest, PagesCannotLoadOtherFiles) {
    for (const char* path : {"/deployment.json", "/pages/../deployment.json", "/charts/lib/../../../x", "/etc/passwd",
                             "/pictures/Small/..", "/pictures/Small", ""})
        EXPECT_EQ(PageLinks::GetLocalFileForUrlPath(path), "") << "a page can load " << path;
}

} // namespace

} // namespace Velmora
